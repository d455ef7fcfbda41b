/*
 * Turns comments into jobs for an agent and keeps the jobs that have not begun in step with their
 * comments. A request either joins a queued comment job or enqueues a new one, and a rewrite
 * renews the text of those still to come. Both build their text from the log as it is at that
 * moment, using the batch remembered for each job. Reading the log gives other work a chance to
 * run, so both look at the job again before they change it.
 */
import type { Attachment } from '@vantora/studio-contracts/chat/attachment.ts';
import type { CommentAnchor, CommentThread } from '@vantora/studio-contracts/comments/commentThread.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { StageMark } from '@vantora/studio-contracts/stage/stageMark.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { JobRecord } from '@vantora/runs/jobRecord.ts';
import type { JobTable, NewJob } from '@vantora/runs/jobTable.ts';
import { randomUUID } from 'node:crypto';

import type { Threads } from './commentEvents.ts';
import type { CommentLog } from './commentLog.ts';
import { commentsPrompt, timeOf } from './commentPrompt.ts';

/** Comments that go to an agent together, and what is said with them. */
interface Batch {
  threadIds: string[];
  words?: string;
  /**
   * Keyed by thread id, so a newer note for the same thread replaces the older one when batches
   * merge.
   */
  notes: Record<string, string>;
  note?: string;
}

export type CommentRun = Partial<NewJob> & { engine: string };

/**
 * Drops empty texts and exact repeats: "Go", undefined and "Go" give "Go". Whole texts are
 * compared, not their lines.
 */
export const joined = (...texts: (string | undefined)[]) => [...new Set(texts.filter(Boolean))].join('\n');
/**
 * One entry for each path: the last one given wins, but it stands where the first stood.
 */
const eachOnce = (files: readonly Attachment[]) => [...new Map(files.map((file) => [file.path, file])).values()];

/**
 * A drawn stroke goes before a point. An element with neither has no mark, like the remaining
 * kinds of anchor.
 */
function markOf(anchor: CommentAnchor): StageMark | undefined {
  if (anchor.kind === 'region') return { kind: 'area', points: anchor.points };
  if (anchor.kind !== 'element') return undefined;
  return anchor.stroke
    ? { kind: 'circle', points: anchor.stroke }
    : anchor.point && { kind: 'pin', points: [anchor.point] };
}

/** The comments of a request, oldest first, and those that are open beside them. */
export function pickThreads(all: Threads, threadIds: readonly string[]) {
  // Picked threads may have any status and may be external, while the others must be open and not
  // external.
  const isPicked = ({ id }: CommentThread) => threadIds.includes(id);
  return {
    threads: [...all.values()].filter(isPicked).toSorted((a, b) => a.createdAt - b.createdAt),
    others: [...all.values()].filter((one) => one.status === 'open' && !one.external && !isPicked(one)),
  };
}

/** Makes requests of comments, and answers the id of each. Comments that are sent while others wait go with those. */
export function createCommentRequests(log: CommentLog, table: JobTable) {
  // Keyed by the record object itself and held in memory only. A job without an entry here is
  // neither joined nor rewritten.
  const batches = new WeakMap<JobRecord, Batch>();

  async function promptFor(project: Folder, { threadIds, words, note, notes }: Batch) {
    const { others, threads } = pickThreads(await log.threads(project), threadIds);
    // The latest follow-up stands for its thread. One with pictures alone has an empty body, which
    // is filtered out and does not bring the first body back.
    const ask = [...threads.map(({ body, followUps }) => followUps.at(-1)?.body ?? body), words]
      .filter(Boolean)
      .join('\n');
    const files = threads.flatMap(({ images = [], followUps }) => [
      ...images,
      ...followUps.flatMap((one) => one.images ?? []),
    ]);
    const attachments = [...new Set(files)].map((path): Attachment => ({ path, kind: kindOf(path) }));
    return {
      instruction: commentsPrompt({ threads, others, note, notes, words }),
      ask,
      attachments,
      threads,
    };
  }

  /** What another program asks for needs the person's yes, so it neither joins a request nor is joined. */
  function waitingRequest(project: Folder, { from, notTaken, retryOf, takesPlaceOf }: CommentRun) {
    // A run with one of these set gets a job of its own.
    if (takesPlaceOf ?? from ?? notTaken ?? retryOf) return undefined;
    return table
      .all()
      .find((job) => job.projectPath === project && job.status === 'queued' && !job.from && batches.has(job));
  }

  async function request(project: Folder, batch: Batch, details: CommentRun, assertFree = () => {}): Promise<string> {
    const waiting = waitingRequest(project, details);
    const before = waiting && batches.get(waiting);
    const whole: Batch = {
      threadIds: [...new Set([...(before?.threadIds ?? []), ...batch.threadIds])],
      notes: { ...before?.notes, ...batch.notes },
      words: joined(before?.words, batch.words),
      note: joined(before?.note, batch.note),
    };
    // The whole batch is written anew, not just the added comments, so the joined job reads as one
    // request.
    const { threads, attachments: pinned, ...told } = await promptFor(project, whole);
    // Runs after the wait and before the table is touched, so an error thrown here leaves no
    // half-made request.
    assertFree();
    // It may have begun, or taken others in, while its new words were written.
    if (waiting && (waiting.status !== 'queued' || batches.get(waiting) !== before))
      return request(project, batch, details, assertFree);
    const attachments = eachOnce([...(waiting?.attachments ?? []), ...(details.attachments ?? []), ...pinned]);
    const abilities = [...new Set([...(waiting?.abilities ?? []), ...(details.abilities ?? [])])];
    const rows = [waiting?.sent, details.sent].flatMap((sent) => sent?.rows ?? []);
    // Empty lists are left out, so they do not appear on the job as empty fields.
    const carried = {
      ...told,
      threadIds: whole.threadIds,
      ...(attachments.length > 0 && { attachments }),
      ...(abilities.length > 0 && { abilities }),
      ...(rows.length > 0 && { sent: { rows, words: joined(waiting?.sent?.words, details.sent?.words) } }),
    };
    // Nothing is awaited between the check above and this change, so the job cannot begin in
    // between. Only the carried fields change: engine, mark and moment remain those of the first
    // request.
    if (waiting) {
      batches.set(waiting, whole);
      table.keep(Object.assign(waiting, carried));
      table.publish(waiting);
      return waiting.id;
    }
    // The oldest thread gives the job its number, mark and moment. At least one of the ids must
    // therefore exist in the log.
    const { anchor, number } = threads[0]!;
    const place = { number, mark: markOf(anchor), moment: timeOf(anchor) };
    // Later spreads win, so details cannot replace the text, the id, the kind or the project.
    const id = table.enqueue({
      ...details,
      ...carried,
      ...place,
      id: randomUUID(),
      kind: 'comment',
      projectPath: project,
    });
    // Without this entry, later comments could not join the job and edits would not reach it.
    batches.set(table.find(id)!, whole);
    return id;
  }

  /** A request that has not begun says what its comments say now. */
  async function rewrite(project: Folder): Promise<void> {
    // Wider than what a request may join: a waiting job takes no others in, but its text is still
    // renewed.
    const isToCome = ({ status }: JobRecord) => status === 'queued' || status === 'waiting';
    for (const job of table.all()) {
      const batch = job.projectPath === project && isToCome(job) && batches.get(job);
      if (!batch) continue;
      const { ask, attachments: pinned, instruction } = await promptFor(project, batch);
      // If the job began or took others in during the wait, this text is out of date and is
      // dropped. An unchanged instruction is not published again.
      if (!isToCome(job) || batches.get(job) !== batch || instruction === job.instruction) continue;
      // Pictures are only added: one that the job already has stays with it.
      const attachments = eachOnce([...(job.attachments ?? []), ...pinned]);
      table.keep(Object.assign(job, { ask, instruction }, attachments.length > 0 && { attachments }));
      table.publish(job);
    }
  }

  return { request, rewrite };
}
