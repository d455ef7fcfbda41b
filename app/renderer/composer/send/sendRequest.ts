import type { Attachment } from '@vantora/studio-contracts/chat/attachment.ts';
import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import type { RequestDetails } from '@vantora/studio-contracts/jobs/requestDetails.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { failureSentence } from '../../frame/reports.ts';
import { requestAgent } from '../agents/agentChoice.ts';
import { SendCancelled, agentForSend } from '../connect/connectAgent.ts';
import { isPreparing, settleComments } from '../../comments/stageComment.ts';
import { isCopying, settleCopies } from '../draft/fileCopies.ts';
import { plainWords, referencesIn } from '../references/promptReference.ts';
import { buildInstruction, sentRow } from './buildInstruction.ts';
import { startRun, type RunRequest } from './startRun.ts';

export interface ChatRequest {
  project: Folder;
  /** With the tokens of what they name. */
  words: string;
  rows?: readonly EditRow[];
  more?: Pick<RequestDetails, 'behind' | 'replaces' | 'playhead' | 'scene'>;
}

/** One request to the project's agent, made of words and of what was picked beside them. Answers the job's id. */
export function sendRequest(request: ChatRequest): Promise<string> {
  const { rows = [], words } = request;
  return startRun(
    runRequest(request),
    isCopying(words) || isPreparing(rows)
      ? async () => runRequest({ ...request, words: await settleCopies(words), rows: await settleComments(rows) })
      : undefined,
  );
}

/** For a press that has no draft to give back: a failure is told, nothing more. */
export async function sendOrTell(request: ChatRequest): Promise<void> {
  try {
    await agentForSend(request.project);
    await sendRequest(request);
  } catch (failure) {
    if (failure instanceof SendCancelled) return;
    noticeChannel('agent').showNotice(failureSentence(failure), 'error');
  }
}

function runRequest({ project, words, rows = [], more = {} }: ChatRequest): RunRequest {
  const { engine, pick } = requestAgent(project);
  const plain = plainWords(words);
  const threadIds = rows.flatMap(({ comment }) => comment?.threadId ?? []);
  const { instruction, target, details } = buildInstruction(plain, rows);
  const attachments = attachmentsOf(words, rows);
  const { moment } = details;
  return {
    project,
    engine,
    instruction,
    target,
    details: {
      ...pick,
      ...more,
      ...details,
      // Something that was shown at another time says more than where the film stands now.
      ...(moment !== undefined && moment !== more.playhead && { playhead: moment }),
      ask: plain.trim(),
      ...(threadIds.length > 0 && { threadIds }),
      ...(attachments.length > 0 && { attachments }),
      // With its pills; only the chat reads them.
      ...((rows.length > 0 || plain !== words) && { sent: { rows: rows.map(sentRow), words: words.trim() } }),
    },
  };
}

function attachmentsOf(words: string, rows: readonly EditRow[]): Attachment[] {
  const named = referencesIn(words).flatMap((reference): Attachment[] => {
    if (reference.t === 'file') return [{ path: reference.path, kind: reference.kind, name: reference.name }];
    if (reference.t !== 'project') return [];
    return [{ path: `reference:${reference.path}`, kind: 'project', name: reference.name, readOnly: true }];
  });
  const staged = rows.flatMap(({ file, still }): Attachment[] => {
    if (file) return [{ path: file.path, kind: file.kind, name: file.name }];
    return still ? [{ path: still.path, kind: 'image' }] : [];
  });
  return [...new Map([...named, ...staged].map((file) => [file.path, file])).values()];
}
