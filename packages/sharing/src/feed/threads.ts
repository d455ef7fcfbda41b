/*
 * Sends a person's decisions and replies on review comments and reports the outcome as a value.
 * Input is checked first and throws when malformed; then both kinds take the same path: is sharing
 * on, which project is it, send, refresh the feed, return the result. Failures of the sending are
 * translated into a small set of reasons.
 */
import type { ThreadResult } from '@vantora/studio-contracts/sharing/reviewFeed.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { z } from 'zod';
import type { ReviewClient } from '../client/reviewClient.ts';
import { ReviewFailed } from '../client/reviewFailed.ts';

/**
 * The same form that the feed demands of ids it reads, so any comment shown from there can be
 * answered.
 */
const commentId = z.string().regex(/^[\w-]{1,128}$/);
/**
 * `expectedRevision` is the state that the person decided upon; it goes along so that the service
 * can refuse with a conflict.
 */
const decision = z.object({
  commentId,
  action: z.enum(['dismiss', 'reopen', 'resolve']),
  expectedRevision: z.number().int(),
});
/**
 * Trimming comes before the length checks: blanks alone fail, and the 5000 characters are counted
 * without the outer ones.
 */
const reply = z.object({
  commentId,
  operationId: z.string().regex(/^[\w-]{8,128}$/),
  text: z.string().trim().min(1).max(5000),
});

interface ThreadParts {
  client: Pick<ReviewClient, 'reply' | 'setStatus'>;
  isOn: () => Promise<boolean>;
  projectFor: (project: Folder) => Promise<string | null>;
  refresh: (project: Folder) => Promise<void>;
}

/** What the person decides on reviewers' comments, and answers them. Only what no page would send throws. */
export function createThreads({ client, isOn, projectFor, refresh }: ThreadParts) {
  // `send` is called only once sharing is on and a project is known, so the early answers cause
  // neither a request nor a refresh.
  async function call(
    project: Folder,
    send: (projectId: string) => Promise<{ status_revision: number } | null | undefined | void>,
  ): Promise<ThreadResult> {
    if (!(await isOn())) return { ok: false, reason: 'denied' };
    const projectId = await projectFor(project);
    if (projectId === null) return { ok: false, reason: 'gone' };
    // Both outcomes are handled in one `then`, so a rejected sending becomes a result and the
    // refresh below still takes place.
    const result = await send(projectId).then(
      (answer): ThreadResult => ({ ok: true, statusRevision: answer?.status_revision ?? null }),
      threadResultOf,
    );
    // What was refused may have been decided elsewhere.
    await refresh(project);
    return result;
  }

  return {
    // The arguments are unknown because they come unchecked from a page; only the parsed `data` is
    // used further on.
    async decide(project: Folder, id: unknown, action: unknown, expectedRevision: unknown): Promise<ThreadResult> {
      const { data } = decision.safeParse({ commentId: id, action, expectedRevision });
      if (!data) throw new Error('not a thread decision');
      const body = { action: data.action, expected_status_revision: data.expectedRevision };
      return call(project, (projectId) => client.setStatus(projectId, data.commentId, body));
    },
    async reply(project: Folder, id: unknown, text: unknown, operationId: unknown): Promise<ThreadResult> {
      const { data } = reply.safeParse({ commentId: id, text, operationId });
      if (!data) throw new Error('not a reply');
      const body = { client_operation_id: data.operationId, body: data.text, attachment_ids: [] };
      return call(project, (projectId) => client.reply(projectId, data.commentId, body));
    },
  };
}

/**
 * A failure that is not a `ReviewFailed` gets status -1, which is in no table and so ends as
 * 'failed'. Status 409 is the only one whose reason counts: 404 gives 'gone' whatever the reason
 * says.
 */
function threadResultOf(failure: unknown): ThreadResult {
  const { reason, status } = failure instanceof ReviewFailed ? failure : { reason: '', status: -1 };
  const known = { 0: 'offline', 401: 'signed-out', 403: 'denied', 404: 'gone', 410: 'gone' } as const;
  if (status === 409) return { ok: false, reason: reason === 'forwarded' ? 'forwarded' : 'conflict' };
  return { ok: false, reason: known[status as keyof typeof known] ?? 'failed' };
}
