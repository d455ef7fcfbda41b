import type { AgentJob, JobEvent } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isActive, isAtWork, isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import type { RequestDetails } from '@vantora/studio-contracts/runs/requestDetails.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { RunFailure } from '@vantora/studio-contracts/runs/runFailure.ts';
import type { RequestTarget } from '@vantora/studio-contracts/stage/requestTarget.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { randomUUID } from 'node:crypto';

import { markEnded } from './foldEvent.ts';
import type { JobLog } from './jobLog.ts';
import { type InnerRequest, type JobRecord, newOwn, publicJob } from './jobRecord.ts';
import { chatLane, laneOf } from './lanes.ts';

export interface NewJob extends RequestDetails {
  /** A request that may come twice names its job, and finds it again. */
  id?: string;
  kind?: AgentJob['kind'];
  projectPath: Folder;
  instruction: string;
  engine: string;
  target?: RequestTarget | null;
  /** The outside program that asks: nothing runs until the person lets it. */
  from?: string;
  trigger?: 'notice';
  chatStart?: AgentJob['chatStart'];
  continues?: string;
  number?: number;
  pluginOffer?: AgentJob['pluginOffer'];
  /** What stays in the main process. */
  inner?: InnerRequest;
  /** Why it cannot be taken: it stands in the chat as failed, and no agent hears of it. */
  notTaken?: RunFailure;
}

const mostWaiting = 50;

export interface JobTableParts {
  /** Runs a job to its end; settles when nothing of it is left. */
  run: (job: JobRecord) => Promise<void>;
  /** Keeps a job for later days, and again whenever something that counts then has changed. */
  log: Pick<JobLog, 'record' | 'clear'>;
}

/** An absent member leaves the usual one as it is. */
const withoutAbsent = <Shape extends object>(given: Shape) =>
  Object.fromEntries(Object.entries(given).filter(([, value]) => value !== undefined)) as Shape;

/** Between two events of a job while its agent speaks; long logs take longer to send. */
const publishPauseMs = (job: JobRecord) => 50 + job.log.length / 20;

/** Every request to an agent while the app runs. One job of a lane runs at a time, in the order they were sent. */
export function createJobTable({ run, log }: JobTableParts) {
  const jobs = new Map<string, JobRecord>();
  /** Jobs whose process, or what it started, still lives. A stopped one stays here until all of it has ended. */
  const busy = new Map<string, Promise<void>>();
  const listeners = new Set<(event: JobEvent) => void>();
  const idleListeners = new Set<(project: Folder) => void>();
  const due = new Map<string, NodeJS.Timeout>();
  let open = true;

  const all = () => [...jobs.values()];
  const shown = (job: JobRecord) => publicJob(job, queuePlaceOf(job));

  function queuePlaceOf(job: JobRecord) {
    if (job.status !== 'queued') return undefined;
    return (
      all()
        .filter((other) => other.lane === job.lane && other.status === 'queued')
        .indexOf(job) + 1
    );
  }

  function publish(job: JobRecord) {
    clearTimeout(due.get(job.id));
    due.delete(job.id);
    if (jobs.get(job.id) !== job || job.own.request.hidden || !listeners.size) return;
    const event: JobEvent = { type: 'job', job: shown(job) };
    for (const hear of listeners) {
      try {
        hear(event);
      } catch (failure) {
        noteError(failure, 'jobEvent'); // whoever has changed the job is in the middle of its run
      }
    }
  }

  function publishSoon(job: JobRecord) {
    if (!due.has(job.id)) due.set(job.id, setTimeout(publish, publishPauseMs(job), job).unref());
  }

  const isOver = (id: string | undefined) => !id || !(busy.has(id) || (jobs.has(id) && isLive(jobs.get(id)!)));
  /** A job that has moved to another project keeps the lane of its first one too: its agent's shell stands there. */
  const isFree = (lane: string) =>
    ![...busy.keys()].some((id) => jobs.get(id)?.lane === lane || chatLane(jobs.get(id)?.movedFrom ?? '') === lane);
  const isIn = (project: Folder, job: JobRecord) => job.projectPath === project || job.movedFrom === project;
  const hasActive = (project: Folder) => all().some((job) => isIn(project, job) && (isActive(job) || busy.has(job.id)));
  /** The latest number by project: one that was taken back is not given again. */
  const numbers = new Map<Folder, number>();
  const noteNumber = (project: Folder, number = 0) => numbers.set(project, Math.max(number, numbers.get(project) ?? 0));
  const nextNumber = (project: Folder) => 1 + (numbers.get(project) ?? 0);

  function start(job: JobRecord) {
    job.status = 'running';
    log.record(job); // after a crash, what was at work is told from what had not begun
    // The lane is taken before anybody hears of the start: a listener may send the next request.
    let free = () => {};
    busy.set(job.id, new Promise((settle) => (free = settle)));
    void (job.own.request.work ?? run)(job)
      .catch((failure: unknown) => breakOff(job, failure))
      .finally(() => {
        busy.delete(job.id);
        free();
        drain();
        if (open && !hasActive(job.projectPath)) for (const hear of idleListeners) hear(job.projectPath);
      });
  }

  /** A fault of the app must not leave a job at work for ever. */
  function breakOff(job: JobRecord, cause: unknown) {
    noteError(cause, 'runJob');
    if (!isLive(job)) return;
    const message = 'Vantora could not finish this run. Look at what it changed, then send the request again.';
    Object.assign(job, { status: 'failed', message, failure: { kind: 'failed', engine: job.engine, message } });
    markEnded(job, Date.now());
    publish(job);
    log.record(job);
  }

  /** Takes a job into the table, right behind `ahead` or at the end. */
  function insert(job: JobRecord, ahead?: JobRecord) {
    const later = ahead ? all().slice(all().indexOf(ahead) + 1) : [];
    for (const other of later) jobs.delete(other.id);
    for (const one of [job, ...later]) jobs.set(one.id, one);
  }

  function drain() {
    if (!open) return;
    const waiting = all().filter(({ status }) => status === 'queued');
    const started = waiting.filter((job) => {
      const ready = job.status === 'queued' && isFree(job.lane) && isOver(job.behind);
      if (ready) start(job);
      return ready;
    });
    for (const lane of new Set(started.map((job) => job.lane))) publishLine(lane);
  }

  /** The places of those that wait there have changed. */
  function publishLine(lane: string) {
    for (const job of all()) if (job.lane === lane && job.status === 'queued') publish(job);
  }

  function stop(job: JobRecord, by: string, failure?: RunFailure) {
    const wasAtWork = isAtWork(job);
    job.own.stopped = { by, at: Date.now() };
    job.status = 'cancelled';
    job.failure = failure ?? { kind: 'cancelled', engine: job.engine, message: 'Stopped.' };
    markEnded(job, Date.now());
    log.record(job);
    publish(job);
    if (wasAtWork) job.own.stopping.abort(new DOMException('Stopped.', 'AbortError'));
    else {
      publishLine(job.lane);
      drain();
    }
  }

  /** The person lets a request of an outside program begin. */
  function address(id: string): boolean {
    const job = jobs.get(id);
    if (job?.status !== 'waiting') return false;
    job.status = 'queued';
    log.record(job);
    drain();
    if (job.status === 'queued') publish(job);
    return true;
  }

  return {
    /** Before a request is built. */
    assertCapacity(project: Folder) {
      const waiting = all().filter((job) => job.projectPath === project && isLive(job) && !isAtWork(job));
      if (waiting.length < mostWaiting) return;
      throw new Refusal('Many requests wait in this project already. Let some of them finish, then send again.');
    },
    enqueue({ id = randomUUID(), inner, notTaken, ...request }: NewJob): string {
      if (jobs.has(id)) return id;
      const { kind = 'run', target = null, number = nextNumber(request.projectPath) } = request;
      const own = newOwn(inner);
      const job: JobRecord = {
        ...withoutAbsent(request),
        ...{ id, kind, target, number, own },
        status: request.from ? 'waiting' : 'queued',
        lane: laneOf({ id, kind, own, projectPath: request.projectPath }),
        startedAt: Date.now(),
        activity: '',
        log: [],
        steps: [],
      };
      if (job.kind === 'comment') job.chatTurn = true;
      const edited = jobs.get(job.takesPlaceOf ?? '');
      const isInLine = edited?.status === 'queued' && edited.projectPath === job.projectPath;
      // It stands in line where the request that it is written for stands.
      if (isInLine) job.startedAt = edited.startedAt;
      // A turn that begins again is not overtaken by the requests that were waiting for it.
      const corrected = jobs.get(job.continues ?? '');
      const isRestart = corrected !== undefined && isAtWork(corrected);
      if (isRestart && all().some((other) => other.lane === job.lane && other.status === 'queued'))
        job.startedAt = corrected.startedAt + 1;
      noteNumber(job.projectPath, number);
      insert(job, isInLine ? edited : isRestart ? corrected : undefined);
      if (notTaken) {
        Object.assign(job, { status: 'failed', failure: notTaken, message: notTaken.message });
        markEnded(job, Date.now());
      }
      drain();
      if (job.status !== 'waiting' && !busy.has(job.id)) log.record(job);
      if (job.status !== 'running') publish(job);
      return id;
    },
    /** Numbers up to this one were given on earlier days. */
    noteNumber,
    /** Ended jobs of earlier days, and sessions of outside programs. One that the table has is never replaced. */
    add(job: JobRecord) {
      if (jobs.has(job.id)) return;
      jobs.set(job.id, job);
      noteNumber(job.projectPath, job.number);
    },
    find: (id: string) => jobs.get(id),
    show: (id: string): AgentJob | undefined => (jobs.has(id) ? shown(jobs.get(id)!) : undefined),
    /** In the order in which they were sent. */
    all,
    /** The latest first. */
    list: (project: Folder): AgentJob[] =>
      all()
        .filter((job) => job.projectPath === project && !job.own.request.hidden)
        .toReversed()
        .map(shown),
    hasLive: () => all().some(isLive),
    /** The project must stay as it is: something works in it, or is about to. */
    hasActive,
    publish,
    publishSoon,
    /** Once more for later days: something new is known of an ended job. */
    keep: (job: JobRecord) => log.record(job),
    onEvent(hear: (event: JobEvent) => void): () => void {
      listeners.add(hear);
      return () => void listeners.delete(hear);
    },
    /** Nothing works in the project any more: that is later than the event of its last job's end. */
    onIdle(hear: (project: Folder) => void): () => void {
      idleListeners.add(hear);
      return () => void idleListeners.delete(hear);
    },
    /** Answers whether there was anything to stop. */
    cancel(id: string, { by = 'person', failure }: { by?: string; failure?: RunFailure } = {}): boolean {
      const job = jobs.get(id);
      if (!job || !isLive(job)) return false;
      stop(job, by, failure);
      return true;
    },
    /** Runs a waiting request now, beside whatever its lane is at. */
    promote(id: string): boolean {
      const job = jobs.get(id);
      if (job?.status !== 'queued' || !open) return false;
      start(job);
      publishLine(job.lane);
      return true;
    },
    /** Takes a request back as if it had never been sent. */
    unqueue(id: string): boolean {
      const job = jobs.get(id);
      if (job?.status !== 'queued' && job?.status !== 'waiting') return false;
      job.status = 'cancelled';
      job.dismissed = true;
      log.clear(job);
      publish(job);
      jobs.delete(id);
      publishLine(job.lane);
      drain();
      return true;
    },
    address,
    /** The person has gone to another chat. What waits for their word goes along: it runs where they let it. */
    enterChat(project: Folder, chatStart: AgentJob['chatStart']) {
      for (const job of all()) {
        if (job.projectPath !== project || job.status !== 'waiting') continue;
        job.chatStart = chatStart;
        publish(job);
      }
    },
    /** Lets all requests of outside programs begin, in one project or in all. */
    addressAll(project?: Folder) {
      for (const job of all()) if ((project ?? job.projectPath) === job.projectPath) address(job.id);
    },
    move(from: Folder, to: Folder) {
      noteNumber(to, numbers.get(from));
      numbers.delete(from);
      for (const job of all()) {
        if (job.projectPath !== from) continue;
        job.own.logged.ranIn ??= from;
        job.projectPath = to;
        job.lane = laneOf(job);
        publish(job);
        // What is to go on does so in no copy, so the log has to say that this is none.
        if (job.heldUntil !== undefined || job.own.logged.reopens) log.record(job);
      }
    },
    /** A job at work becomes the latest request of another project's chat, once `prepare` has made that ready. */
    async transfer(job: JobRecord, project: Folder, chatStart: JobRecord['chatStart'], prepare: () => Promise<void>) {
      const assertFree = () => {
        if (all().some((other) => other !== job && isIn(project, other) && (isActive(other) || busy.has(other.id))))
          throw new Refusal('Another request works in it now, so this one stays where it is.');
      };
      assertFree();
      await prepare();
      assertFree();
      log.clear(job);
      const home = job.movedFrom ?? job.projectPath;
      Object.assign(job, { number: nextNumber(project), projectPath: project, chatStart });
      noteNumber(project, job.number);
      job.movedFrom = home === project ? undefined : home;
      job.lane = laneOf(job);
      // They name files of the project that it has left, whose step of the history tells of them.
      job.log = job.log.filter(({ kind }) => kind !== 'write');
      jobs.delete(job.id);
      jobs.set(job.id, job);
      log.record(job);
      publish(job);
      drain();
    },
    forget(project: Folder) {
      numbers.delete(project);
      for (const job of all())
        if (job.projectPath === project && !isLive(job) && !busy.has(job.id)) jobs.delete(job.id);
    },
    /** Settles when nothing is left of a job that has begun. */
    ended: async (id: string) => busy.get(id),
    /** Settles when nothing of the project's stopped and ended runs is left; without one, of all. */
    quiet: async (project?: Folder): Promise<void> => {
      const ending = [...busy].filter(
        ([id]) => project === undefined || (jobs.has(id) && isIn(project, jobs.get(id)!)),
      );
      await Promise.all(ending.map(([, done]) => done));
    },
    /** From now on nothing starts. */
    close: () => void (open = false),
  };
}

export type JobTable = ReturnType<typeof createJobTable>;
