import type { Attachment } from '@vantora/studio-contracts/chat/attachment.ts';
import type { NewComment, SentComments } from '@vantora/studio-contracts/bridge/areas/comments.ts';
import type { CommentStatus, CommentThread } from '@vantora/studio-contracts/comments/commentThread.ts';
import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import { isAtWork, isLive } from '@vantora/studio-contracts/jobs/jobState.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { randomUUID } from 'node:crypto';
import { stat } from 'node:fs/promises';
import { basename } from 'node:path';

import type { JobTable, NewJob } from '../runs/jobTable.ts';
import { commentAnchor, type Threads } from './commentEvents.ts';
import { type CommentLog, nextNumber } from './commentLog.ts';
import { commentsPrompt, verdictOf } from './commentPrompt.ts';

export interface CommentParts {
  log: CommentLog;
  table: JobTable;
  /** Which agent works, and with what; refuses when there is none. */
  resolveRun: (
    project: Folder,
    asked: Pick<NewComment, 'engine' | 'model' | 'effort'>,
  ) => Promise<Partial<NewJob> & { engine: string }>;
}

/** What was sent with a request that still waits in line. */
interface Batch {
  threadIds: string[];
  words?: string;
  notes: Record<string, string>;
}

export type Posted = { threadId: string; number?: number; jobId?: string };

/** The person's comments on their films, and the requests that they become. */
export function createComments({ log, table, resolveRun }: CommentParts) {
  const batches = new Map<string, Batch>();

  async function checkImages(project: Folder, images: readonly string[]) {
    for (const image of images) {
      const file = await insideProject(project, image).catch(() => undefined);
      if (file === undefined) throw new Refusal('A comment can only pin images that are files in this project.');
      const isThere = await stat(file).then(
        (facts) => facts.isFile(),
        () => false,
      );
      if (!isThere) throw new Refusal(`${basename(image)} is no longer in this project.`);
    }
  }

  const carrierOf = (project: Folder, threadId: string) =>
    table.all().find((job) => job.projectPath === project && isLive(job) && job.threadIds?.includes(threadId));

  async function promptFor(project: Folder, { threadIds, words, notes }: Batch) {
    const all = [...(await log.threads(project)).values()];
    const threads = all.filter(({ id }) => threadIds.includes(id)).toSorted((a, b) => a.createdAt - b.createdAt);
    const others = all.filter(({ id, status, external }) => status === 'open' && !external && !threadIds.includes(id));
    const ask = [...threads.map(({ body, followUps }) => followUps.at(-1)?.body ?? body), words]
      .filter(Boolean)
      .join('\n');
    const files = threads.flatMap(({ images = [], followUps }) => [
      ...images,
      ...followUps.flatMap((one) => one.images ?? []),
    ]);
    const attachments = [...new Set(files)].map((path): Attachment => ({ path, kind: kindOf(path) }));
    return {
      instruction: commentsPrompt({ threads, others, notes, ...(words && { words }) }),
      ask,
      attachments,
      threads,
    };
  }

  /** Comments that are sent while others still wait go along with them. */
  async function request(
    project: Folder,
    batch: Batch,
    details: Partial<NewJob> & { engine: string },
  ): Promise<string> {
    const waiting = details.takesPlaceOf
      ? undefined
      : table.all().find((job) => job.projectPath === project && job.status === 'queued' && batches.has(job.id));
    const before = waiting && batches.get(waiting.id)!;
    const whole: Batch = before
      ? {
          threadIds: [...new Set([...before.threadIds, ...batch.threadIds])],
          notes: { ...before.notes, ...batch.notes },
          words: [before.words, batch.words].filter(Boolean).join('\n'),
        }
      : batch;
    const { threads, attachments, ...told } = await promptFor(project, whole);
    const given = [...(details.attachments ?? []), ...attachments];
    // It may have begun while its new words were written.
    if (waiting?.status === 'queued') {
      batches.set(waiting.id, whole);
      const known = (waiting.attachments ?? []).filter(({ path }) => !given.some((other) => other.path === path));
      Object.assign(waiting, told, { threadIds: whole.threadIds, attachments: [...known, ...given] });
      table.publish(waiting);
      return waiting.id;
    }
    if (before) return request(project, batch, details);
    const number = threads[0]?.number;
    const id = randomUUID();
    batches.set(id, whole);
    return table.enqueue({
      ...details,
      ...told,
      id,
      kind: 'comment',
      projectPath: project,
      threadIds: whole.threadIds,
      ...(number !== undefined && { number }),
      ...(given.length && { attachments: given }),
    });
  }

  async function setStatus(project: Folder, threadId: string, status: CommentStatus): Promise<CommentThread> {
    await log.append(project, () => ({ type: 'status', actor: 'person', threadId, status }));
    return find(await log.threads(project), threadId);
  }

  function find(threads: Threads, threadId: string): CommentThread {
    const thread = threads.get(threadId);
    if (!thread) throw new Refusal('This comment is no longer there.');
    return thread;
  }

  /** A project's comments as its agent's run moves them. */
  async function settle(job: AgentJob, threadId: string): Promise<void> {
    const { id: jobId, message = '', projectPath, status: state, threadIds = [] } = job;
    const tell = (status: CommentStatus, reply?: string) =>
      log.append(projectPath, () => ({
        type: 'status',
        actor: 'agent',
        threadId,
        status,
        jobId,
        ...(reply && { reply }),
      }));
    if (isAtWork(job)) await tell('in_progress');
    else if (state === 'done') {
      const { reply, status } = verdictOf(message, find(await log.threads(projectPath), threadId), threadIds.length);
      await tell(status, reply);
    } else if (state === 'failed') await tell('open', `The run failed: ${message || 'no reason given'}`);
    else if (state === 'cancelled') await tell('open', 'The run was stopped before it finished.');
  }

  const working = new Set<string>();

  return {
    threads: log.threads,

    async list(project: Folder) {
      const threads = [...(await log.threads(project)).values()];
      const isUnsent = ({ id, external, number, status, statusActor, statusAt, statusReceived }: CommentThread) =>
        status === 'open' &&
        statusActor === 'person' &&
        !external &&
        !statusReceived &&
        number !== undefined &&
        !table
          .all()
          .some(
            (job) => job.projectPath === project && job.threadIds?.includes(id) && (job.endedAt ?? Infinity) > statusAt,
          );
      return { ok: true, threads, notices: [], unsent: threads.filter(isUnsent).map(({ id }) => id) };
    },
    number: async (project: Folder) => nextNumber(await log.threads(project)),

    /** `from` names another program: its comments wait until the person lets them begin. */
    async post(project: Folder, given: NewComment & { from?: string }): Promise<Posted> {
      const { body, images = [], elementText, tools, staged, replyTo, from } = given;
      await checkImages(project, images);
      if (!body.trim() && !images.length) throw new Refusal('A comment needs words or an image.');
      const run = staged ? undefined : await resolveRun(project, given);
      const threadId = replyTo ?? randomUUID();
      const pinned = images.length ? { images } : {};
      if (replyTo !== undefined) {
        const kept = await log.append(project, () => ({
          type: 'followup',
          actor: 'person',
          threadId,
          body,
          ...pinned,
        }));
        const thread = (await log.threads(project)).get(threadId);
        if (!thread) throw new Refusal('This comment can no longer take a reply.');
        if (!kept)
          throw new Refusal(
            thread.status === 'in_progress' ? 'Zibbo is still on this comment.' : 'The reply was not saved.',
          );
      } else {
        const anchor = commentAnchor.safeParse(given.anchor);
        if (!anchor.success) throw new Refusal('This comment has no valid place in the video.');
        await log.append(project, (threads) => ({
          type: 'comment',
          actor: 'person',
          threadId,
          anchor: anchor.data,
          body,
          number: nextNumber(threads),
          ...pinned,
          ...(elementText && { elementText }),
          ...(tools && { tools }),
        }));
      }
      const { number } = find(await log.threads(project), threadId);
      const posted = { threadId, ...(number !== undefined && { number }) };
      if (!run) return posted;
      try {
        return {
          ...posted,
          jobId: await request(project, { threadIds: [threadId], notes: {} }, { ...run, ...(from && { from }) }),
        };
      } catch (failure) {
        if (replyTo === undefined) await setStatus(project, threadId, 'resolved');
        throw failure;
      }
    },

    async send(project: Folder, sent: SentComments): Promise<{ jobId: string }> {
      const { engine, instruction, model, effort, notes = {}, ...details } = sent;
      const threadIds = [...new Set(sent.threadIds)];
      const run = await resolveRun(project, {
        ...(engine && { engine }),
        ...(model && { model }),
        ...(effort && { effort }),
      });
      const threads = await log.threads(project);
      const asked = threadIds.map((id) => threads.get(id));
      if (!asked.length || asked.some((thread) => !thread || thread.status === 'resolved'))
        throw new Refusal('A staged comment is no longer open.');
      const busy = asked.find((thread) => {
        const carrier = carrierOf(project, thread!.id);
        return thread!.status === 'in_progress' || (carrier && carrier.id !== sent.takesPlaceOf);
      });
      if (busy)
        throw new Refusal(`Zibbo is still on comment #${busy.number ?? '?'}; send it again when that run ends.`);
      const { threadIds: _ids, ...rest } = details;
      const batch = { threadIds, notes, ...(instruction.trim() && { words: instruction.trim() }) };
      return { jobId: await request(project, batch, { ...rest, ...run }) };
    },

    async edit(project: Folder, threadId: string, body: string, tools?: string[]): Promise<CommentThread> {
      const thread = find(await log.threads(project), threadId);
      if (!body.trim() && !thread.images?.length) throw new Refusal('A comment needs words or an image.');
      const kept = await log.append(project, () => ({
        type: 'edit',
        actor: 'person',
        threadId,
        body,
        ...(tools && { tools }),
      }));
      if (!kept) throw new Refusal('Zibbo is still on this comment.');
      return find(await log.threads(project), threadId);
    },
    setStatus,
    async reopen(project: Folder, threadId: string): Promise<boolean> {
      return Boolean(await log.append(project, () => ({ type: 'status', actor: 'person', threadId, status: 'open' })));
    },

    /** Hears of every change of a job. */
    follow(job: AgentJob) {
      const { id, status, threadIds = [] } = job;
      if (threadIds.length === 0) return;
      if (status !== 'queued') batches.delete(id);
      const begins = isAtWork(job) && !working.has(id);
      // What never began has changed nothing: its comments can be sent again.
      const ends = !isLive(job) && working.delete(id);
      if (begins) working.add(id);
      if (begins || ends)
        for (const threadId of threadIds)
          void settle(job, threadId).catch((failure: unknown) => noteError(failure, 'settleComment'));
    },
  };
}

export type Comments = ReturnType<typeof createComments>;
