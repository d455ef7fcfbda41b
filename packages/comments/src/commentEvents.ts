/*
 * Defines the shape of stored comment events and folds them, one at a time, into a map of threads.
 * The schemas judge an event by itself, while applyCommentEvent judges whether it fits the threads
 * so far, so an event can be valid and still be turned down. A thread object is never changed in
 * place: an accepted event puts a new one under its id, which lets a caller try an event on a
 * shallow copy of the map and drop the copy. Order matters, since a comment has to come before the
 * events that name its thread.
 */
import type { CommentAnchor, CommentStatus, CommentThread } from '@vantora/studio-contracts/comments/commentThread.ts';
import { z } from 'zod';

const seconds = z.number().min(0);
const name = z.string().min(1).max(1000);
const points = z.array(z.tuple([z.number(), z.number()])).max(2000);
const span = { start: seconds, end: seconds };
/**
 * Equal ends pass: 3 to 3 is a range, 3 to 2 is not.
 */
const isForward = ({ start, end }: { start: number; end: number }) => start <= end;

/** A place in the film. What a page adds for itself is left out. */
export const commentAnchor = z.union([
  z.object({ kind: z.literal('moment'), time: seconds }),
  z.object({ kind: z.literal('range'), ...span }).refine(isForward),
  z.object({ kind: z.literal('track'), time: seconds, track: z.int() }),
  z.object({
    kind: z.literal('element'),
    time: seconds,
    label: z.string().max(200).optional(),
    id: name.optional(),
    vnaId: name.optional(),
    selector: name.optional(),
    selectorIndex: z.int().min(0).optional(),
    sourceFile: name.optional(),
    point: z.tuple([z.number(), z.number()]).optional(),
    stroke: points.optional(),
  }),
  z.looseObject({ kind: z.literal('words'), ...span }).refine(isForward),
  z.object({
    kind: z.literal('frame'),
    doc: name,
    number: z.int().optional(),
    title: z.string().optional(),
    what: z.string().optional(),
  }),
  z.object({
    kind: z.literal('region'),
    points,
    at: seconds.optional(),
    elements: z.array(name).max(100).optional(),
  }),
]) as unknown as z.ZodType<CommentAnchor>;

const body = z.string().max(20_000);
const base = { v: z.literal(1), id: name, at: z.number(), actor: z.enum(['person', 'agent']), threadId: name };
const images = z.array(name).max(20).optional();
const status = z.enum(['open', 'in_progress', 'resolved', 'addressed', 'declined']);

export const commentEvent = z.discriminatedUnion('type', [
  z.object({
    ...base,
    type: z.literal('comment'),
    anchor: commentAnchor,
    body,
    images,
    elementText: z.string().max(5000).nullish(),
    tools: z.array(name).max(50).optional(),
    external: z.literal(true).optional(),
    received: z.literal(true).optional(),
    number: z.int().min(1).optional(),
  }),
  z.object({ ...base, type: z.literal('followup'), body, images, received: z.literal(true).optional() }),
  z.object({ ...base, type: z.literal('edit'), body, tools: z.array(name).max(50).optional() }),
  z.object({
    ...base,
    type: z.literal('status'),
    status,
    reply: z.string().max(20_000).optional(),
    jobId: name.optional(),
    received: z.literal(true).optional(),
  }),
]);

export type CommentEvent = z.infer<typeof commentEvent>;
/**
 * The conditional makes this work on each member of the union in turn. A plain Omit on the whole
 * union would keep only the keys that all members share, and lose anchor and status.
 */
type Without<Whole, Keys extends PropertyKey> = Whole extends unknown ? Omit<Whole, Keys> : never;
export type NewCommentEvent = Without<CommentEvent, 'v' | 'id' | 'at'>;
/**
 * Setting a key again keeps its place in a Map, so threads stay in the order of their first
 * comments.
 */
export type Threads = Map<string, CommentThread>;

/** Who gave a thread its status, and when. */
const statusOf = ({ at, actor, received }: Exclude<CommentEvent, { type: 'edit' }>, given: CommentStatus) => ({
  status: given,
  statusAt: at,
  statusActor: actor,
  ...(received && { statusReceived: received }),
});
/**
 * Spreading an event without the mark would leave an old one standing, so it is taken off before a
 * new status is laid over the thread.
 */
const withoutStatusMark = ({ statusReceived: _mark, ...thread }: CommentThread) => thread;

/** Takes an event into the threads. False, and nothing changed, where it does not fit what is there. */
export function applyCommentEvent(threads: Threads, event: CommentEvent): boolean {
  const { at, threadId } = event;
  const thread = threads.get(threadId);
  if (event.type === 'comment') {
    if (thread) return false;
    // The event's own id is dropped, as the thread goes by threadId. What is left, such as anchor,
    // body and number, becomes the thread.
    const { v: _v, id: _id, at: _at, actor: _actor, threadId: _thread, type: _type, ...told } = event;
    threads.set(threadId, { ...told, id: threadId, createdAt: at, followUps: [], ...statusOf(event, 'open') });
    return true;
  }
  if (!thread) return false;
  switch (event.type) {
    case 'followup': {
      // The agent would not hear of it.
      if (thread.status === 'in_progress') return false;
      const { body: words, images: pictures, received } = event;
      const followUp = { at, body: words, ...(pictures && { images: pictures }), ...(received && { received }) };
      threads.set(threadId, {
        ...withoutStatusMark(thread),
        ...statusOf(event, 'open'),
        followUps: [...thread.followUps, followUp],
      });
      return true;
    }
    // Neither status nor follow-ups change here. Tools stay as they were if the event brings none,
    // but an empty list replaces them.
    case 'edit':
      if (thread.status === 'in_progress') return false;
      threads.set(threadId, { ...thread, body: event.body, ...(event.tools && { tools: event.tools }) });
      return true;
    case 'status': {
      const { status: next, reply } = event;
      // The same status with the same reply is no news, while the same status with another reply
      // is.
      if (next === thread.status && reply === thread.reply) return false;
      // Work starts from an open thread only: a declined one must be reopened first, by a
      // follow-up or by a status.
      if (next === 'in_progress' && thread.status !== 'open') return false;
      // A reply belongs to the status it came with, so a new status without one leaves the thread
      // without a reply.
      const { reply: _old, ...rest } = withoutStatusMark(thread);
      threads.set(threadId, { ...rest, ...(reply !== undefined && { reply }), ...statusOf(event, next) });
      return true;
    }
  }
}
