import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import type { GuideRequest } from '@vantora/studio-contracts/chat/projectChat.ts';
import type { RequestDetails } from '@vantora/studio-contracts/jobs/requestDetails.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { isPreparing, settleComments } from '../../comments/stageComment.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { currentProject, setProject } from '../../frame/project/projectSession.ts';
import { failureSentence } from '../../frame/reports.ts';
import { requestAgent, useAgentChoice } from '../agents/agentChoice.ts';
import { agentForSend, assertAgentReady, isAgentReady } from '../connect/connectAgent.ts';
import { isCopying, settleCopies } from '../draft/fileCopies.ts';
import { neighbour } from '../neighbours.ts';
import { requestOf } from './requestOf.ts';
import { startRun, type RunRequest } from './startRun.ts';

export interface ChatRequest {
  project: Folder;
  /** With the tokens of what they name. */
  words: string;
  rows?: readonly EditRow[];
  more?: Pick<
    RequestDetails,
    'ask' | 'momentIds' | 'behind' | 'replaces' | 'takesPlaceOf' | 'playhead' | 'scene' | 'brandKit'
  >;
  guide?: GuideRequest | undefined;
}

/** One request to the project's agent, made of words and of what was picked beside them. Answers the job's id. */
export async function sendChatRequest(request: ChatRequest): Promise<string> {
  const { guide, rows = [], words } = request;
  guide?.signal.throwIfAborted();
  const { known } = useAgentChoice.getState();
  async function prepared() {
    if (!known) await assertAgentReady(request.project);
    const whole = { ...request, words: await settleCopies(words), rows: await settleComments(rows) };
    guide?.signal.throwIfAborted();
    return runRequest(whole);
  }
  try {
    return await startRun(runRequest(request), !known || isCopying(words) || isPreparing(rows) ? prepared : undefined);
  } catch (failure) {
    guide?.signal.throwIfAborted();
    throw failure;
  }
}

/** For a press that has no draft to give back: a failure is told, nothing more. */
export async function sendOrTell(request: ChatRequest): Promise<void> {
  try {
    if (await isAgentReady(request.project)) await sendChatRequest(request);
  } catch (failure) {
    noticeChannel('agent').showNotice(failureSentence(failure), 'error');
  }
}

interface FromOutside {
  /** Of the project; each becomes a row of the request. */
  files?: readonly ProjectPath[];
  /** What the chat shows in the place of the words. */
  shown?: string;
  guide?: GuideRequest;
}

/** From outside the chat: opens the project where that is needed, and leaves its draft alone. */
export async function sendToProjectChat(
  project: Folder,
  words: string,
  { files = [], guide, shown }: FromOutside = {},
) {
  if (currentProject()?.path !== project) {
    const opened = await desktop.projects.open(project);
    guide?.signal.throwIfAborted();
    setProject(opened, guide ? 'zibbo' : 'send');
  }
  await agentForSend(project);
  if (currentProject()?.path !== project) throw new Refusal("Open this project's chat to send your request.");
  const rows = files.map((path): EditRow => {
    const name = path.slice(path.lastIndexOf('/') + 1);
    return {
      id: crypto.randomUUID(),
      label: name,
      instruction: '',
      target: null,
      file: { path, name, kind: kindOf(path) },
    };
  });
  return sendChatRequest({ project, words, rows, guide, more: shown === undefined ? {} : { ask: shown } });
}

function runRequest({ guide, more = {}, project, rows = [], words }: ChatRequest): RunRequest {
  const { engine, pick } = requestAgent(project);
  const { instruction, target, details } = requestOf(words, rows);
  const brandKit = neighbour('brandKits')?.chosen(project);
  return {
    project,
    engine,
    instruction,
    target,
    details: {
      ...pick,
      ...details,
      ...(brandKit && { brandKit }),
      ...more,
      ...(more.ask !== undefined && details.sent && { sent: { ...details.sent, words: more.ask } }),
      // Something that was shown at another time says more than where the film stands now.
      ...(details.moment !== undefined && { playhead: details.moment }),
      ...(guide && { zibboRequestId: guide.id }),
    },
  };
}
