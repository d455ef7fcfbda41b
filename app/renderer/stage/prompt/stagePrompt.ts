import type { Handle } from '@vantora/studio-contracts/preview/handle.ts';
import type { Points, StageMark } from '@vantora/studio-contracts/stage/stageMark.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { isAgentReady } from '../../composer/connect/connectAgent.ts';
import { storedByPath } from '../../composer/draft/storedByPath.ts';
import { sendChatRequest } from '../../composer/send/sendRequest.ts';
import { chosenRow, chosenThing, thingsOf, type ChosenThing } from '../../composer/staged/chosenThing.ts';
import { runOnThing } from '../../composer/staged/runOnThing.ts';
import type { PathKeyed } from '../../frame/project/renames.ts';
import { track } from '../../frame/reports.ts';
import { useRuns } from '../../runs/runList.ts';
import { useStudio } from '../../studio/store/studioStore.ts';

/** Where the person wants a thing that the hand cannot move: from where it was taken, in pixels of the film. */
export interface Arrow {
  from: Points[number];
  to: Points[number];
}

type StagePrompt =
  | { at: 'rest' }
  | { at: 'asking'; arrow?: Arrow | undefined }
  /** An agent works on what is chosen: the person corrects it, or waits. */
  | { at: 'taken'; jobId: string }
  | { at: 'steering'; jobId: string };

interface PromptState {
  open: StagePrompt;
  /** Where the chosen thing was pressed, in pixels of the film. */
  pin: { of: Handle; at: Points[number] } | null;
  /** While the hand draws it. */
  drawn: Arrow | null;
  /** Requests that were begun here and whose answers the person has not put away. */
  awaited: readonly string[];
}

const atRest: PromptState = { open: { at: 'rest' }, pin: null, drawn: null, awaited: [] };

/** What the person does with the agent beside the things of the picture. */
export const useStagePrompt = create<PromptState>(() => atRest);

/** For another film. */
export const resetPrompt = (): void => useStagePrompt.setState(atRest);

const turnTo = (open: StagePrompt) => useStagePrompt.setState({ open });

/** Opens the box beside what is chosen. False: nothing is. */
export function promptToEdit(arrow?: Arrow): boolean {
  const thing = chosenThing(useStudio.getState());
  const selectors = thing ? thingsOf(thing).map(({ selector }) => selector) : [];
  if (selectors.length === 0) return false;
  const job = runOnThing(useRuns.getState().runs.values(), selectors);
  turnTo(job ? { at: 'taken', jobId: job.id } : { at: 'asking', arrow });
  return true;
}

/** False: nothing was open. */
export function closePrompt(): boolean {
  const wasOpen = useStagePrompt.getState().open.at !== 'rest';
  if (wasOpen) turnTo({ at: 'rest' });
  return wasOpen;
}

/** The person is done with the thing: the agent has it. */
export function leaveToAgent(jobId?: string): void {
  turnTo(jobId === undefined ? { at: 'rest' } : { at: 'steering', jobId });
  useStudio.getState().selectOnStage(null, null);
}

const MOST_KEPT = 20;

/** What was begun beside a thing and not sent, by what it is about. */
const drafts = storedByPath<{ texts: [about: string, words: string][] }>('vna-stage-prompt', {
  read: ({ texts }) => ({ texts: Array.isArray(texts) ? texts : [] }),
  write: (state) => (state.texts.length > 0 ? state : undefined),
});
export const promptDraftsOf = drafts.storeOf;
export const promptDraftsByPath: PathKeyed = { move: (from, { path }) => drafts.move(from, path), free: drafts.forget };

export function keepPromptDraft(project: Folder, about: string, words: string): void {
  drafts.storeOf(project).setState(({ texts }) => {
    const others = texts.filter(([one]) => one !== about);
    return { texts: words === '' ? others : [...others.slice(1 - MOST_KEPT), [about, words]] };
  });
}

/** The person waits for its end beside the thing that it is about. */
export const awaitAnswer = (jobId: string): void =>
  useStagePrompt.setState(({ awaited }) => ({ awaited: [...awaited, jobId] }));

export const putAnswerAway = (jobId: string): void =>
  useStagePrompt.setState(({ awaited }) => ({ awaited: awaited.filter((id) => id !== jobId) }));

interface Prompt {
  project: Folder;
  thing: ChosenThing;
  words: string;
  mark?: StageMark | undefined;
  /** What the gesture has said already. */
  instruction?: string | undefined;
}

/** One request about what is chosen. False: the person has no agent yet, and has not found one. */
export async function sendPrompt({ instruction = '', mark, project, thing, words }: Prompt): Promise<boolean> {
  if (!(await isAgentReady(project))) return false;
  const { wordless, ...row } = chosenRow(thing);
  const said = instruction ? { instruction } : { wordless };
  const jobId = await sendChatRequest({ project, words, rows: [{ ...row, ...said, ...(mark && { mark }) }] });
  awaitAnswer(jobId);
  track(`inline_sent:${mark?.kind === 'arrow' ? 'drawing' : 'element'}`);
  return true;
}
