import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import type { GuideRequest } from '@vantora/studio-contracts/chat/projectChat.ts';
import type { RequestDetails } from '@vantora/studio-contracts/runs/requestDetails.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { isPreparing, settleComments } from '../comments/stageComment.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { currentProject, setProject } from '../../frame/project/projectSession.ts';
import { recentProjects } from '../../frame/project/recentProjects.ts';
import { failureSentence } from '../../frame/reports.ts';
import { requestAgent, useAgentChoice } from '../agents/agentChoice.ts';
import { agentForSend, assertAgentReady, isAgentReady, SendCancelled } from '../connect/connectAgent.ts';
import { isCopying, settleCopies } from '../draft/fileCopies.ts';
import { neighbour } from '../neighbours.ts';
import { referencesOf, withoutMarks } from '../references/promptReference.ts';
import { rowOfFile } from '../staged/stagedEditRow.ts';
import { requestOf } from './requestOf.ts';
import { startRun, whereaboutsOf, type RunRequest } from './startRun.ts';

export interface ChatRequest {
  project: Folder;
  /** As typed; files, people and moments in it are tokens. */
  words: string;
  rows?: readonly EditRow[];
  /** Beside the project; the agent reads them and changes nothing there. */
  folders?: readonly { path: Folder; name: string }[] | undefined;
  more?: Pick<
    RequestDetails,
    'ask' | 'momentIds' | 'behind' | 'replaces' | 'takesPlaceOf' | 'playhead' | 'scene' | 'brandKit'
  >;
  guide?: GuideRequest | undefined;
}

/** One request to the project's agent, made of words and of what was picked beside them. Answers the job's id. */
export async function sendChatRequest(request: ChatRequest): Promise<string> {
  const { guide, project, rows = [], words } = request;
  guide?.signal.throwIfAborted();
  const { known } = useAgentChoice.getState();
  const isSlow = isCopying(words) || isPreparing(rows);
  async function prepared() {
    const chat = isSlow && (await chatOf(project));
    if (!known) await assertAgentReady(project);
    const whole = { ...request, words: await settleCopies(words), rows: await settleComments(rows) };
    if (isSlow && chat !== (await chatOf(project))) throw new SendCancelled();
    guide?.signal.throwIfAborted();
    return runRequest(whole);
  }
  try {
    return await startRun(runRequest(request), {
      prepared: !known || isSlow ? prepared : undefined,
      signal: guide?.signal,
    });
  } catch (failure) {
    guide?.signal.throwIfAborted();
    throw failure;
  }
}

/** A request goes into the chat that is open when it leaves, which must be the one that it was written in. */
const chatOf = async (project: Folder) => (await desktop.agent.chatState(project)).current;

/**
 * For a press that has no draft to give back: a failure is told, nothing more. Its words may be anybody's, and name nothing.
 * Answers whether it was sent.
 */
export async function sendOrTell(request: ChatRequest): Promise<boolean> {
  try {
    if (!(await isAgentReady(request.project))) return false;
    await sendChatRequest({ ...request, words: withoutMarks(request.words) });
    return true;
  } catch (failure) {
    noticeChannel('agent').showNotice(failureSentence(failure), 'error');
    return false;
  }
}

interface FromOutside {
  /** Files of the project; each becomes a row of the request. */
  files?: readonly ProjectPath[];
  /** Before these. */
  rows?: readonly EditRow[];
  folders?: ChatRequest['folders'];
  /** What the chat shows in the place of the words. */
  shown?: string;
  guide?: GuideRequest;
}

/** From outside the chat: opens the project where that is needed, and leaves its draft alone. */
export async function sendToProjectChat(
  project: Folder,
  words: string,
  { files = [], folders, guide, rows: first = [], shown }: FromOutside = {},
) {
  if (currentProject()?.path !== project) {
    const opened = await desktop.projects.open(project);
    guide?.signal.throwIfAborted();
    setProject(opened, guide ? 'zibbo' : 'send');
  }
  await agentForSend(project, guide);
  if (currentProject()?.path !== project) throw new Refusal("Open this project's chat to send your request.");
  const rows = [...first, ...files.map(rowOfFile)];
  return sendChatRequest({ project, words, rows, folders, guide, more: shown === undefined ? {} : { ask: shown } });
}

/** An agent is let into the folder of a film that is named, so it has to be one of the person's. */
function assertOwnFilms(words: string) {
  const stranger = referencesOf(words, 'project').find(
    ({ path }) => !recentProjects().some((own) => own.path === path),
  );
  if (stranger) throw new Refusal(`“${stranger.name}” is no longer where it was. Add it again.`);
}

function runRequest({ folders = [], guide, more = {}, project, rows = [], words }: ChatRequest): RunRequest {
  const { engine, pick } = requestAgent(project);
  const { instruction, target, details } = requestOf(words, rows);
  const brandKit = neighbour('brandKits')?.chosen(project)?.id;
  assertOwnFilms([words, ...rows.flatMap(({ instruction: said, note = '' }) => [said, note])].join('\n'));
  return {
    project,
    engine,
    instruction,
    target,
    details: {
      ...pick,
      ...details,
      ...(folders.length > 0 && {
        attachments: [
          ...(details.attachments ?? []),
          ...folders.map(({ name, path }) => ({ path: `reference:${path}`, kind: 'folder', name, readOnly: true })),
        ],
      }),
      ...(brandKit && { brandKit }),
      ...whereaboutsOf(project),
      ...more,
      ...(more.ask !== undefined && details.sent && { sent: { ...details.sent, words: more.ask } }),
      // Something that was shown at another time says more than where the film stands now.
      ...(details.moment !== undefined && { playhead: details.moment }),
      ...(guide && { zibboRequestId: guide.id }),
    },
  };
}
