/*
 * Keeps the person's comments on a film and turns them into jobs for an agent. Posting writes to
 * the log first and then asks for a job, while sending takes comments that are already there; both
 * go through request, which joins a job that still waits or queues a new one. The way back is
 * follow, which hears of job changes and writes the matching status into the log. Two maps in
 * memory tie this together: the batches of waiting jobs, and the jobs that have not ended.
 */
import type { Attachment } from '@vantora/studio-contracts/chat/attachment.ts';
import type { NewComment, SentComments } from '@vantora/studio-contracts/bridge/areas/comments.ts';
import type { CommentAnchor, CommentStatus, CommentThread } from '@vantora/studio-contracts/comments/commentThread.ts';
import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import { isAtWork, isLive } from '@vantora/studio-contracts/jobs/jobState.ts';
import type { RunFailure } from '@vantora/studio-contracts/runs/runFailure.ts';
import type { StageMark } from '@vantora/studio-contracts/stage/stageMark.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { randomUUID } from 'node:crypto';
import { stat } from 'node:fs/promises';
import { basename } from 'node:path';

import type { JobTable, NewJob } from '../runs/jobTable.ts';
import { assertNotResent } from '../runs/requests/sendGuards.ts';
import { commentAnchor, type Threads } from './commentEvents.ts';
import { type CommentLog, nextNumber } from './commentLog.ts';
import { commentsPrompt, timeOf, verdictOf } from './commentPrompt.ts';

export interface CommentParts {
  log: CommentLog;
  table: JobTable;
  /** Which agent works, and with what; refuses when there is none. */
  resolveRun: (project: Folder, asked: Pick<NewComment, 'engine' | 'model' | 'effort'>) => Promise<Run>;
}

/** What was sent with a request that still waits in line. */
interface Batch {
  threadIds: string[];
  words?: string;
  notes: Record<string, string>;
  note?: string;
}

type Run = Partial<NewJob> & { engine: string };

/** What the app has made ready for a send: words and files of a brand kit, or why the request cannot be taken. */
interface Prepared {
  note?: string;
  attachments?: Attachment[];
  failure?: Omit<RunFailure, 'engine'>;
}

const drawnNote = 'What is drawn on the pinned pictures shows where and how; it is no part of the video.';
/**
 * Leaves out empty texts and repeats of a whole text: 'a', '' and 'a' give 'a', but 'a\nb' and 'b'
 * keep both.
 */
const joined = (...texts: (string | undefined)[]) => [...new Set(texts.filter(Boolean))].join('\n');
/**
 * For a path that comes twice, the later entry wins but stays at the place of the first.
 */
const eachOnce = (files: readonly Attachment[]) => [...new Map(files.map((file) => [file.path, file])).values()];

/**
 * A drawn stroke goes before a point. An element with neither, or an anchor of another kind, gives
 * no mark.
 */
function markOf(anchor: CommentAnchor): StageMark | undefined {
  if (anchor.kind === 'region') return { kind: 'area', points: anchor.points };
  if (anchor.kind !== 'element') return undefined;
  return anchor.stroke
    ? { kind: 'circle', points: anchor.stroke }
    : anchor.point && { kind: 'pin', points: [anchor.point] };
}

/**
 * A new prompt from the browser gets its threadId alone, a staged comment adds its number, and
 * jobId is there when a job was asked for.
 */
export type Posted = { threadId: string; number?: number; jobId?: string };

/** The person's comments on their films, and the requests that they become. */
export function createComments({ log, table, resolveRun }: CommentParts) {
  // By job id, for jobs that wait in the queue. It lives in memory, so a waiting job without an
  // entry here is never joined by later comments.
  const batches = new Map<string, Batch>();

  // Stops at the first image that fails. A path that resolves inside the project must also be a
  // file: a folder, or a failing stat, counts as no longer there.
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

  // Threads go in by age, whatever order their ids were given in. Other open comments are handed
  // over too, without browser prompts, so that the prompt can tell them apart from what is asked.
  async function promptFor(project: Folder, { threadIds, words, note, notes }: Batch) {
    const all = [...(await log.threads(project)).values()];
    const threads = all.filter(({ id }) => threadIds.includes(id)).toSorted((a, b) => a.createdAt - b.createdAt);
    const others = all.filter(({ id, status, external }) => status === 'open' && !external && !threadIds.includes(id));
    // The last follow-up stands for its thread: a comment 'make it blue' with the reply 'darker'
    // puts 'darker' here. The images below still come from the whole thread.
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

  /** Comments that are sent while others still wait go along with them. */
  async function request(project: Folder, batch: Batch, details: Run, assertFree = () => {}): Promise<string> {
    // What another program asks for needs the person's yes, so it joins nothing.
    const standsAlone = details.takesPlaceOf ?? details.from ?? details.notTaken ?? details.retryOf;
    const waiting = standsAlone
      ? undefined
      : table.all().find((job) => job.projectPath === project && job.status === 'queued' && batches.has(job.id));
    const before = waiting && batches.get(waiting.id)!;
    // A new object rather than a change to the old batch, since the check further down compares
    // batches by identity to notice that others joined. For the same key, the newer note wins.
    const whole: Batch = {
      threadIds: [...new Set([...(before?.threadIds ?? []), ...batch.threadIds])],
      notes: { ...before?.notes, ...batch.notes },
      words: joined(before?.words, batch.words),
      note: joined(before?.note, batch.note),
    };
    const { threads, attachments: pinned, ...told } = await promptFor(project, whole);
    // Asked again because promptFor waits for the log, and another send may have queued the same
    // comments by then. From here to the queueing nothing is awaited, so no other request can slip
    // in between; keep it that way.
    assertFree();
    // It may have begun, or taken others in, while its new words were written.
    if (waiting && (waiting.status !== 'queued' || batches.get(waiting.id) !== before))
      return request(project, batch, details, assertFree);
    const attachments = eachOnce([...(waiting?.attachments ?? []), ...(details.attachments ?? []), ...pinned]);
    const abilities = [...new Set([...(waiting?.abilities ?? []), ...(details.abilities ?? [])])];
    const rows = [waiting?.sent, details.sent].flatMap((sent) => sent?.rows ?? []);
    // The instruction and the ask replace those of a waiting job whole, because promptFor wrote
    // them anew from both batches. Empty lists are left out, so they overwrite nothing.
    const carried = {
      ...{ ...told, threadIds: whole.threadIds },
      ...(attachments.length > 0 && { attachments }),
      ...(abilities.length > 0 && { abilities }),
      ...(rows.length > 0 && { sent: { rows, words: joined(waiting?.sent?.words, details.sent?.words) } }),
    };
    const id = waiting?.id ?? randomUUID();
    // Stored before the table hears of the job. follow drops the entry once the job has left the
    // queue, and storing it afterwards could bring back an entry for a job that has begun.
    batches.set(id, whole);
    if (waiting) {
      table.keep(Object.assign(waiting, carried));
      table.publish(waiting);
      return id;
    }
    // The oldest thread gives the job its number, mark and moment, even when the batch holds
    // several.
    const { anchor, number } = threads[0]!;
    return table.enqueue({
      ...details,
      ...carried,
      id,
      kind: 'comment',
      projectPath: project,
      number,
      mark: markOf(anchor),
      moment: timeOf(anchor),
    });
  }

  // An event that does not fit the thread is not kept, and this raises no error: the caller gets
  // the thread as it stands and has to look at its status.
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
    // The order of the cases matters: a job at work comes first, and a dismissed one is handled
    // before its end state is looked at. Dismissing resolves the comments of a 'comment' job and
    // leaves those of other kinds untouched. A failed or cancelled job opens its comments again,
    // with the reason as the reply.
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
    // Words that are taken back into the chat's box bring their comments along.
    else if (job.dismissed) await (job.kind === 'comment' && tell('resolved'));
    else if (state === 'done') {
      const { reply, status } = verdictOf(message, find(await log.threads(projectPath), threadId), threadIds.length);
      await tell(status, reply);
    } else if (state === 'failed') await tell('open', `The run failed: ${message || 'no reason given'}`);
    else if (state === 'cancelled') await tell('open', 'The run was stopped before it finished.');
  }

  /** Jobs with comments that have not ended, and whether each has begun. */
  const live = new Map<string, boolean>();

  return {
    threads: log.threads,

    async list(project: Folder) {
      const threads = [...(await log.threads(project)).values()];
      // A comment counts as sent when a job that carries it ended after its last status, or has no
      // end yet. With a job that ended at 150, a status from 100 is sent, while one reopened at
      // 200 is unsent again.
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
      return {
        ok: true,
        threads,
        notices: await log.notices(project),
        unsent: threads.filter(isUnsent).map(({ id }) => id),
      };
    },
    // A forecast: the number is settled when the comment is written, and another comment may take
    // this one first.
    number: async (project: Folder) => nextNumber(await log.threads(project)),

    /**
     * `from` names another program: its comments wait until the person lets them begin. An `external` one is a prompt from
     * the person's browser, which no agent of the app takes up.
     */
    async post(project: Folder, given: NewComment & { from?: string; external?: boolean }): Promise<Posted> {
      const { body, elementText, external, tools, staged, replyTo } = given;
      const [images, from] = [[...new Set(given.images)], external ? 'your browser' : given.from];
      await checkImages(project, images);
      if (!body.trim() && !images.length) throw new Refusal('A comment needs words or an image.');
      // Finding an agent and checking for room come before the first write, so a refusal here
      // leaves no comment behind. Staged comments and new browser prompts start no job and need
      // neither.
      const run = staged || (external && replyTo === undefined) ? undefined : await resolveRun(project, given);
      if (run) table.assertCapacity(project);
      const threadId = replyTo ?? given.id ?? randomUUID();
      const pinned = images.length ? { images } : {};
      if (replyTo !== undefined) {
        const asked = (await log.threads(project)).get(threadId);
        if (!asked || asked.external) throw new Refusal('This comment can no longer take a reply.');
        const kept = await log.append(project, () => ({
          type: 'followup',
          actor: 'person',
          threadId,
          body,
          ...pinned,
        }));
        // Read after the attempt, so that the refusal can say why the reply did not fit.
        const thread = find(await log.threads(project), threadId);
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
          ...(external ? { external } : tools && { tools }),
        }));
      }
      const { number } = find(await log.threads(project), threadId);
      const posted = { threadId, ...(number !== undefined && { number }) };
      if (!run) return external ? { threadId } : posted;
      try {
        return {
          ...posted,
          jobId: await request(project, { threadIds: [threadId], notes: {} }, { ...run, ...(from && { from }) }),
        };
      } catch (failure) {
        // A new comment whose job could not be queued is closed, or it would stay open although
        // the caller was told that posting failed. A reply belongs to an older thread, which is
        // left as it is.
        if (replyTo === undefined) await setStatus(project, threadId, 'resolved');
        throw failure;
      }
    },

    async send(project: Folder, sent: SentComments, prepared: Prepared = {}): Promise<{ jobId: string }> {
      const {
        batch: retryOf,
        drawn,
        effort,
        engine,
        instruction,
        model,
        notes = {},
        threadIds: given,
        ...details
      } = sent;
      const threadIds = [...new Set(given)];
      const run = await resolveRun(project, { engine, model, effort });
      const threads = await log.threads(project);
      // Ids that are unknown or resolved drop out here, and assertFree notices by the count: three
      // ids with one resolved leave two, which is refused.
      const asked = threadIds.flatMap((id) => threads.get(id) ?? []).filter(({ status }) => status !== 'resolved');
      // Runs at once and again inside request. The job table is read afresh both times, which
      // catches a job queued in between; the comments themselves are those read above.
      function assertFree() {
        assertNotResent(table.all(), project, { retryOf, takesPlaceOf: sent.takesPlaceOf });
        if (!asked.length || asked.length < threadIds.length) throw new Refusal('A staged comment is no longer open.');
        // The job that this send replaces may still carry the comment; another live job may not.
        const busy = asked.find(({ id, status }) => {
          const carrier = carrierOf(project, id);
          return status === 'in_progress' || (carrier && carrier.id !== sent.takesPlaceOf);
        });
        if (busy)
          throw new Refusal(`Zibbo is still on comment #${busy.number ?? '?'}; send it again when that run ends.`);
        table.assertCapacity(project);
      }
      assertFree();
      const { abilities, attachments, sent: rows } = details;
      // When preparing failed, the job is queued with the failure and with all that is needed to
      // send the same again. Having notTaken also keeps it from joining a waiting job.
      const notTaken = prepared.failure && {
        notTaken: { ...prepared.failure, engine: run.engine, notTaken: true as const },
        commentRetry: { batch: randomUUID(), threadIds, instruction, notes, attachments, sent: rows, abilities },
      };
      const batch = {
        threadIds,
        notes,
        words: instruction.trim(),
        note: joined(drawn ? drawnNote : '', prepared.note),
      };
      const files = [...(attachments ?? []), ...(prepared.attachments ?? [])];
      return {
        jobId: await request(
          project,
          batch,
          { ...details, ...run, ...notTaken, retryOf, attachments: files },
          assertFree,
        ),
      };
    },

    /** An outside agent's answer to a prompt from the person's browser. */
    async setPromptStatus(
      project: Folder,
      threadId: string,
      status: CommentStatus,
      reply?: string,
    ): Promise<CommentThread> {
      const id = JSON.stringify(threadId);
      // An id of one of the person's own comments is refused like an unknown one, so an outside
      // agent cannot move those.
      if (!(await log.threads(project)).get(threadId)?.external) throw new Refusal(`No browser prompt with id ${id}.`);
      const kept = await log.append(project, () => ({ type: 'status', actor: 'agent', threadId, status, reply }));
      const thread = find(await log.threads(project), threadId);
      if (!kept) throw new Refusal(`Prompt ${id} is ${thread.status}; it cannot become ${status}.`);
      return thread;
    },

    async edit(project: Folder, threadId: string, body: string, tools?: string[]): Promise<CommentThread> {
      const thread = find(await log.threads(project), threadId);
      if (!body.trim() && !thread.images?.length) throw new Refusal('A comment needs words or an image.');
      // An empty list of tools is passed on as a change, while a missing one leaves the field out
      // of the event.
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
    // Unlike setStatus, tells whether the event was kept.
    async reopen(project: Folder, threadId: string): Promise<boolean> {
      return Boolean(await log.append(project, () => ({ type: 'status', actor: 'person', threadId, status: 'open' })));
    },

    /** Hears of every change of a job. */
    follow(job: AgentJob) {
      const { id, status, threadIds = [] } = job;
      if (threadIds.length === 0) return;
      if (status !== 'queued') batches.delete(id);
      // Both flags are worked out before the map is updated. Queued stores false; the first change
      // at work gives begins and stores true; more changes at work give neither; the end removes
      // the entry and gives ends once. A job first seen after it ended has no entry, so its
      // comments are not touched.
      const begins = isAtWork(job) && !live.get(id);
      const ends = !isLive(job) && live.delete(id);
      if (isLive(job)) live.set(id, isAtWork(job));
      if (begins || ends)
        for (const threadId of threadIds)
          void settle(job, threadId).catch((failure: unknown) => noteError(failure, 'settleComment'));
    },
  };
}

export type Comments = ReturnType<typeof createComments>;
