import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isAtWork, jobState } from '@vantora/studio-contracts/runs/jobState.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useChats } from '../../runs/chats.ts';
import { useRuns } from '../../runs/runList.ts';
import { withFacts } from '../comments/stageComment.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { currentProject } from '../../frame/project/projectSession.ts';
import { failureSentence } from '../../frame/reports.ts';
import { useAgentChoice } from '../agents/agentChoice.ts';
import { AgentMissing, isAgentReady, isKnownReady, SendCancelled } from '../connect/connectAgent.ts';
import { draftOf, isEmptyDraft, putBack, takeDraft, type Draft } from '../draft/draftStore.ts';
import { takeBack } from '../draft/takeBack.ts';
import { referencesIn, referencesOf, typedWords } from '../references/promptReference.ts';
import { openRow } from '../staged/openRow.ts';
import { correctRun } from './correctRun.ts';
import { sendChatRequest, type ChatRequest } from './sendRequest.ts';

interface SendOptions extends Pick<ChatRequest, 'more' | 'guide'> {
  /** What is chosen in the film while the person writes. */
  about?: EditRow | undefined;
  /** The job that takes the words as a correction while it works. */
  steer?: string | undefined;
}

/** An agent at work takes words alone, with no tool that it does not have; the rest becomes the next request. */
export function canSteer({ editing, rows, words }: Draft, { abilities = [] }: Pick<AgentJob, 'abilities'>): boolean {
  const tools = referencesOf(words, 'ability');
  const isPlain = !editing && rows.length === 0 && referencesIn(words).length === tools.length;
  return isPlain && tools.every(({ id, seconds }) => abilities.includes(id) && seconds === undefined);
}

/**
 * Sends what the person has written. Whatever fails puts words, rows and files back into the draft of the project that
 * they came from, wherever the person is by then.
 */
export async function sendDraft(project: Folder, options: SendOptions = {}): Promise<boolean> {
  const { about, guide, more, steer } = options;
  const isEmpty = () => isEmptyDraft(draftOf(project).getState());
  // Until the agent is ready, the words stay where they were written. One that is not known yet is, as a rule.
  const waits = !steer && useAgentChoice.getState().known && !isKnownReady(project);
  if (waits && !isEmpty() && !(await staysTheSame(project, () => isAgentReady(project, guide)))) return false;
  // When two presses have waited, the first takes it all.
  if (isEmpty()) return false;
  openRow(project, null);
  const taken = takeDraft(project);
  const { asked, editing, words } = taken;
  const rows = about ? [about, ...taken.rows] : taken.rows;
  try {
    if (!steer || !(await correctRun(project, steer, words))) {
      const earlier = editing && (await clearForEdit(editing.jobId));
      await sendChatRequest({
        project,
        words,
        rows,
        more: { ...(steer && { behind: steer }), ...earlier, ...more },
        guide,
      });
      if (earlier?.takesPlaceOf) desktop.agent.unqueue(earlier.takesPlaceOf).catch(console.warn);
    }
  } catch (failure) {
    taken.giveBack(rows.map(withFacts));
    if (failure instanceof AgentMissing) return sendDraft(project, { ...options, about: undefined });
    const isCalledOff = guide?.signal.aborted || failure instanceof SendCancelled;
    if (!isCalledOff) noticeChannel('agent').showNotice(failureSentence(failure), 'error');
    return false;
  }
  taken.sent();
  asked?.onSent?.();
  return true;
}

/** Words that were changed meanwhile are not finished, and another chat is not the one they were meant for. */
async function staysTheSame(project: Folder, wait: () => Promise<boolean>): Promise<boolean> {
  const store = draftOf(project);
  const now = () =>
    JSON.stringify([typedWords(store.getState().words), currentProject()?.path, useChats.getState().current]);
  const held = now();
  return (await wait()) && now() === held;
}

/**
 * An edited request that still waits gives the new one its place in line. One that has begun steps aside with all that
 * followed it: what waits, or was not read, goes back into the box, and what runs is stopped.
 */
async function clearForEdit(jobId: string): Promise<ChatRequest['more']> {
  const runs = [...useRuns.getState().runs.values()];
  const edited = runs.find(({ id }) => id === jobId);
  if (!edited) return undefined;
  if (jobState(edited) === 'queued') return { takesPlaceOf: jobId };
  const later = runs.filter(
    ({ chatStart, kind, startedAt }) =>
      kind === 'run' && startedAt > edited.startedAt && chatStart?.id === edited.chatStart?.id,
  );
  // The line first: a request that waits would begin as soon as the one before it is stopped.
  for (const job of later.toReversed()) if (jobState(job) === 'queued') await takeBack(job);
  const begun = [edited, ...later].filter((job) => jobState(job) !== 'queued');
  for (const job of begun.filter(isAtWork)) {
    await desktop.agent.cancel(job.id);
    const unread = (job.steers ?? []).slice(job.steersDelivered ?? 0);
    if (unread.length > 0) putBack(job.projectPath, { words: unread.join('\n'), rows: [] });
  }
  return { replaces: begun.map(({ id }) => id) };
}
