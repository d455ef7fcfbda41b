/*
 * Writes what a person says about a film into the project's log and turns open comments into jobs.
 * A post is checked first, then appended to the log, then requests that still wait are rewritten,
 * and only then is a run asked for. The log can decline an event, so callers look at what `append`
 * returns or read the thread again. Job changes come back through `follow`, which the caller must
 * connect to the table, and they move the statuses on. What the methods share is the log, the
 * table and the memory of runs since the launch.
 */
import type { NewComment, SentComments } from '@vantora/studio-contracts/bridge/areas/comments.ts';
import type { Attachment } from '@vantora/studio-contracts/chat/attachment.ts';
import type { CommentStatus, CommentThread } from '@vantora/studio-contracts/comments/commentThread.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { RunFailure } from '@vantora/studio-contracts/runs/runFailure.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import type { JobTable } from '@vantora/runs/jobTable.ts';
import { assertNotResent } from '@vantora/runs/requests/sendGuards.ts';
import { randomUUID } from 'node:crypto';
import { stat } from 'node:fs/promises';
import { basename } from 'node:path';

import { commentAnchor } from './commentEvents.ts';
import { type CommentLog, nextNumber } from './commentLog.ts';
import { commentsNote } from './commentPrompt.ts';
import { type CommentRun, createCommentRequests, joined, pickThreads } from './commentRequests.ts';
import { createCommentRuns } from './commentRuns.ts';

export interface CommentParts {
  log: CommentLog;
  table: JobTable;
  /** The agent that answers a comment, with its model and effort; refuses when there is none. */
  resolveRun: (project: Folder, asked: Pick<NewComment, 'engine' | 'model' | 'effort'>) => Promise<CommentRun>;
  /** A run's last words, without the secrets that its agent may have printed. */
  wordsOf: (job: AgentJob) => string;
}

/** What the app has made ready for a send: words and files of a brand kit, or why the request cannot be taken. */
export interface Prepared {
  /**
   * Joined with the note on drawings, if there is one, and kept apart from the person's own words.
   */
  note?: string;
  /** In place of those that were sent. */
  attachments?: Attachment[];
  /**
   * The engine is left out because `send` adds that of the run it has resolved.
   */
  failure?: Omit<RunFailure, 'engine'>;
}

const drawnNote = 'What is drawn on the pinned pictures shows where and how; it is no part of the video.';
const stillAtWork = 'Zibbo is still on this comment.';

type Posting = NewComment & { from?: string; external?: boolean };

/**
 * A staged comment has no `jobId`, and a new external one has no `number` either.
 */
export type Posted = { threadId: string; number?: number; jobId?: string };

/** The person's comments on their films, and the requests that they become. */
export function createComments({ log, table, resolveRun, wordsOf }: CommentParts) {
  const { request, rewrite } = createCommentRequests(log, table);
  const runs = createCommentRuns(log, wordsOf);

  // Jobs that have ended are among them, so callers must look at `endedAt` or `isLive` themselves.
  const carriersOf = (project: Folder, threadId: string) =>
    table.all().filter((job) => job.projectPath === project && job.threadIds?.includes(threadId));

  // Reopening comes before the read, so a thread left in progress by an earlier launch is already
  // open in the result.
  async function threadsOf(project: Folder): Promise<CommentThread[]> {
    await runs.reopenLeft(project);
    return [...(await log.threads(project)).values()];
  }

  // Reads the log as it stands and reopens nothing, unlike `threadsOf`.
  async function find(project: Folder, threadId: string): Promise<CommentThread> {
    const thread = (await log.threads(project)).get(threadId);
    if (!thread) throw new Refusal('This comment is no longer there.');
    return thread;
  }

  // A status that the log declines raises no error here; the returned thread shows what really
  // holds. The rewriting is for a queued request that may carry this comment.
  async function setStatus(project: Folder, threadId: string, status: CommentStatus): Promise<CommentThread> {
    await log.append(project, () => ({ type: 'status', actor: 'person', threadId, status }));
    await rewrite(project);
    return find(project, threadId);
  }

  /** Open by the person's own doing, and no run has had it since. */
  function isUnsent(project: Folder, thread: CommentThread): boolean {
    const { id, external, number, status, statusActor, statusAt, statusReceived } = thread;
    if (status !== 'open' || statusActor !== 'person' || external || statusReceived || number === undefined)
      return false;
    // A job without an end counts as Infinity and so rules the comment out. If the person opened
    // it at 800, a run that ended at 500 leaves it unsent, but one that ended at 900 does not.
    // With no job at all, `every` is true.
    return carriersOf(project, id).every(({ endedAt = Infinity }) => endedAt <= statusAt);
  }

  async function addThread(project: Folder, threadId: string, given: Posting): Promise<void> {
    const { body, elementText, external, images, tools } = given;
    const anchor = commentAnchor.safeParse(given.anchor).data;
    if (!anchor) throw new Refusal('This comment has no valid place in the video.');
    const told = {
      anchor,
      body,
      images,
      ...(elementText && { elementText }),
      ...(external ? { external } : { tools }),
    };
    // The number is worked out from the threads that `append` hands over, not from an earlier read
    // that another post may have outdated.
    await log.append(project, (threads) => ({
      type: 'comment',
      actor: 'person',
      threadId,
      number: nextNumber(threads),
      ...told,
    }));
  }

  // The thread is looked up through `threadsOf` so that one left in progress by an earlier launch
  // is reopened first and can take the reply.
  async function addReply(project: Folder, threadId: string, { body, images }: Posting): Promise<void> {
    const thread = (await threadsOf(project)).find(({ id }) => id === threadId);
    if (!thread || thread.external) throw new Refusal('This comment can no longer take a reply.');
    if (await log.append(project, () => ({ type: 'followup', actor: 'person', threadId, body, images }))) return;
    throw new Refusal(
      (await find(project, threadId)).status === 'in_progress' ? stillAtWork : 'The reply was not saved.',
    );
  }

  /** Asked twice: before the request's words are written, and when nothing more is awaited before it is queued. */
  function assertSendable(project: Folder, threads: readonly CommentThread[], { batch, takesPlaceOf }: SentComments) {
    assertNotResent(table.all(), project, { retryOf: batch, takesPlaceOf });
    const busy = threads.find(
      ({ id, status }) =>
        status === 'in_progress' || carriersOf(project, id).some((job) => isLive(job) && job.id !== takesPlaceOf),
    );
    // The job that this send replaces does not count as busy while it merely waits. Once its
    // comment is in progress, the send is refused all the same.
    if (busy) throw new Refusal(`Zibbo is still on comment #${busy.number ?? '?'}; send it again when that run ends.`);
    table.assertCapacity(project);
  }

  return {
    threads: threadsOf,
    follow: runs.follow,
    setStatus,
    // Reserves nothing: until a comment is added, each call gives the same number.
    number: async (project: Folder) => nextNumber(await log.threads(project)),

    async list(project: Folder) {
      const threads = await threadsOf(project);
      const unsent = threads.filter((thread) => isUnsent(project, thread)).map(({ id }) => id);
      return { ok: true, threads, notices: await log.notices(project), unsent };
    },

    /**
     * `from` names another program: its comments wait until the person lets them begin. An `external` one is a prompt from
     * the person's browser, which no agent of the app takes up.
     */
    async post(project: Folder, given: Posting): Promise<Posted> {
      const { external, staged, replyTo } = given;
      const images = [...new Set(given.images)];
      // Images and words are checked before anything is written, so a refused post leaves no trace
      // in the log.
      for (const image of images) await checkImage(project, image);
      assertSaysSomething(given.body, images);
      // The agent is resolved, and capacity checked, ahead of the log entry, so that a refusal
      // here leaves no comment behind. A staged post needs no run, nor does a new external one; an
      // external reply does.
      const run = staged || (external && replyTo === undefined) ? undefined : await resolveRun(project, given);
      if (run) table.assertCapacity(project);
      const threadId = replyTo ?? given.id ?? randomUUID();
      const add = replyTo === undefined ? addThread : addReply;
      await add(project, threadId, { ...given, images: images.length ? images : undefined });
      await rewrite(project);
      const { number } = await find(project, threadId);
      if (!run) return external ? { threadId } : { threadId, number };
      try {
        const from = external ? 'your browser' : given.from;
        return {
          threadId,
          number,
          jobId: await request(project, { threadIds: [threadId], notes: {} }, { ...run, from }),
        };
      } catch (failure) {
        // A new comment whose request failed is resolved, so it does not stay open beside the
        // error. A reply's thread was there before, so its status is left alone.
        if (replyTo === undefined) await setStatus(project, threadId, 'resolved');
        throw failure;
      }
    },

    async send(project: Folder, sent: SentComments, prepared: Prepared = {}): Promise<{ jobId: string }> {
      // What remains in `details` goes into the job as it is. The raw ids are taken out because
      // the request gets the list without repeats.
      const {
        batch: retryOf,
        drawn,
        effort,
        engine,
        instruction,
        model,
        notes = {},
        threadIds: _ids,
        ...details
      } = sent;
      // Repeats would upset the count below: for ['a', 'a'] one thread is found, and 1 < 2 would
      // refuse a sound request.
      const threadIds = [...new Set(sent.threadIds)];
      const run = await resolveRun(project, { engine, model, effort });
      const threads = (await threadsOf(project)).filter(
        ({ id, status }) => threadIds.includes(id) && status !== 'resolved',
      );
      // Each call reads the table afresh but the statuses from the same `threads`. A run that took
      // a comment up in the meantime is therefore found through its job.
      const assertFree = () => assertSendable(project, threads, sent);
      assertFree();
      // Unknown and resolved ids were filtered out above, so a shorter list means that at least
      // one is gone. Sending only the rest would drop a comment silently.
      if (!threads.length || threads.length < threadIds.length)
        throw new Refusal('A staged comment is no longer open.');
      const { abilities, attachments = [], sent: rows } = details;
      // A request that cannot be taken still becomes a job, which keeps what a second try needs.
      // It holds the attachments as they were sent, not the prepared ones, and a fresh `batch`
      // that the next send passes back.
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
      // Prepared attachments replace the sent ones even when the list is empty; only a missing
      // list falls back.
      const whole = { ...details, ...run, ...notTaken, retryOf, attachments: prepared.attachments ?? attachments };
      return { jobId: await request(project, batch, whole, assertFree) };
    },

    /** For the agent of a message that sends comments along; nothing where none of them is known. */
    async noteFor(project: Folder, threadIds: readonly string[]): Promise<string | undefined> {
      const picked = pickThreads(await log.threads(project), threadIds);
      return picked.threads.length > 0 ? commentsNote(picked) : undefined;
    },

    /** An outside agent's answer to a prompt from the person's browser. */
    async setPromptStatus(
      project: Folder,
      threadId: string,
      status: CommentStatus,
      reply?: string,
    ): Promise<CommentThread> {
      const id = JSON.stringify(threadId);
      // Keeps outside agents to browser prompts: the id of an ordinary comment is refused just
      // like an unknown one.
      if (!(await log.threads(project)).get(threadId)?.external) throw new Refusal(`No browser prompt with id ${id}.`);
      const kept = await log.append(project, () => ({ type: 'status', actor: 'agent', threadId, status, reply }));
      const thread = await find(project, threadId);
      // The thread was read after the attempt, so the message names the status that stood in the
      // way.
      if (!kept) throw new Refusal(`Prompt ${id} is ${thread.status}; it cannot become ${status}.`);
      return thread;
    },

    async edit(project: Folder, threadId: string, body: string, tools?: string[]): Promise<CommentThread> {
      // The new body may be empty if the thread has images, since an edit leaves those as they
      // are.
      assertSaysSomething(body, (await find(project, threadId)).images);
      const kept = await log.append(project, () => ({ type: 'edit', actor: 'person', threadId, body, tools }));
      if (!kept) throw new Refusal(stillAtWork);
      await rewrite(project);
      return find(project, threadId);
    },

    /** One that is not `staged` for the next message goes to an agent at once. */
    async reopen(project: Folder, threadId: string, how: Pick<NewComment, 'engine' | 'staged'>): Promise<boolean> {
      const { external } = await find(project, threadId);
      const run = how.staged || external ? undefined : await resolveRun(project, how);
      if (run) table.assertCapacity(project);
      const kept = await log.append(project, () => ({ type: 'status', actor: 'person', threadId, status: 'open' }));
      // Nothing is sent if the log declined the reopening. If the request fails, the error goes to
      // the caller and the comment stays open, unlike a new one in `post`.
      if (kept && run) await request(project, { threadIds: [threadId], notes: {} }, run);
      // Tells whether the comment was reopened, not whether a run was asked for.
      return Boolean(kept);
    },
  };
}

export type Comments = ReturnType<typeof createComments>;

function assertSaysSomething(body: string, images: readonly string[] = []): void {
  if (!body.trim() && !images.length) throw new Refusal('A comment needs words or an image.');
}

async function checkImage(project: Folder, image: string): Promise<void> {
  const file = await insideProject(project, image).catch((cause: unknown) => {
    throw new Refusal('A comment can only pin images that are files in this project.', { cause });
  });
  // A failed `stat` and a folder both end in the refusal below.
  const facts = await stat(file).catch(() => undefined);
  if (!facts?.isFile()) throw new Refusal(`${basename(image)} is no longer in this project.`);
}
