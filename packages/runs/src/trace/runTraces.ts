/*
 * Writes a trace of each agent turn while the policy allows it. `watch` opens the trace with a
 * start record and answers a `TurnWatch` whose `line` and `stderr` feed it; `follow` closes it
 * once the job is no longer live. Closing waits for the watch's `end` or for a time limit, then
 * adds the injected records and the closing facts and may upload the file. `open` holds one trace
 * for each job id, so a new turn first closes the one before. Failures in opening and closing are
 * reported and do not reach the run.
 */
import { factsOf } from '@vantora/agents/engines.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import type { Fields } from '@vantora/agents/parsers/parser.ts';
import { randomUUID } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';

import type { JobRecord } from '../jobRecord.ts';
import { sessionFoldersOf } from '../sessions/sessionFiles.ts';
import type { PlannedStart, TurnWatch } from '../turnWatch.ts';
import { injectedLines, isInjected, type TranscriptEnd, transcriptEnd } from './injectedContext.ts';
import { createStreamHider } from './secrets.ts';
import { isAppliedSettings } from './traceChild.ts';
import { openTrace, type TraceWriter } from './traceWriter.ts';

export interface RunTraceParts {
  policy: () => Promise<{ record: boolean; upload: boolean }>;
  appVersion: string;
  /** The variables that an engine is started with. */
  envOf: (engine: string) => Promise<NodeJS.ProcessEnv>;
  /**
   * `createStreamHider` asks this anew for each line, so a secret that is learnt in the middle of
   * a run is hidden from then on.
   */
  secretsOf: (job: JobRecord) => Iterable<string>;
  /** Counts of the run so far. */
  figuresOf: (job: JobRecord) => { tokens?: object; summary: object };
  /** `register` keeps a file from being lost while it is written; it answers its own end. */
  uploads?: { register: (file: string) => () => void; upload: (project: Folder, file: string) => Promise<void> };
  /** The hosted agent's conversation since a time, in the form of a transcript. */
  hostedRecords?: (project: Folder, session: string, since: Epoch) => Promise<Fields[]>;
}

interface OpenTrace {
  job: JobRecord;
  /** Settles when the agent has said its last word. */
  over: Promise<void>;
  close: (status: string) => Promise<void>;
}

/** A stopped agent may still be saying why; one that was never started says nothing. */
const graceMs = 3000;

/** One private file for each turn of an agent: how it was started, all that it printed, and how it ended. */
export function createRunTraces(parts: RunTraceParts) {
  const open = new Map<string, OpenTrace>();
  // Counts the recorded turns of a job for its start records; `follow` drops the count when the
  // job is over.
  const attempts = new Map<string, number>();
  const closing = new Set<Promise<void>>();

  // The entry leaves `open` before anything is awaited, so a second call for the same job does
  // nothing. `afterMs` is the longest wait for the agent's last word.
  function close(id: string, status: string, afterMs = 0) {
    const trace = open.get(id);
    if (!trace) return;
    open.delete(id);
    // With `ref: false` the timer does not keep the process alive by itself.
    const done = Promise.race([trace.over, wait(afterMs, undefined, { ref: false })])
      .then(() => trace.close(status))
      .catch((failure: unknown) => noteError(failure, 'runTraceClose'))
      .finally(() => closing.delete(done));
    closing.add(done);
  }

  async function begin(job: JobRecord, start: PlannedStart): Promise<TurnWatch | undefined> {
    // Comes before the policy is asked, so the last turn's trace is closed even if this turn is
    // not to be recorded.
    close(job.id, 'went on');
    const { record, upload } = await parts.policy();
    if (!record) return undefined;
    const id = randomUUID();
    const at = Date.now();
    const env = await parts.envOf(job.engine);
    const secrets = () => parts.secretsOf(job);
    const transcriptOf = async (session?: string) =>
      factsOf(job.engine)?.keepsTranscripts && session
        ? transcriptEnd(sessionFoldersOf(env), session).catch(without('runTraceTranscript'))
        : undefined;
    // `before` is the size of the resumed transcript at the start of the turn; what lies before
    // that point belongs to earlier turns.
    const [trace, before] = await Promise.all([
      openTrace(job.projectPath, id, { secrets }),
      transcriptOf(start.resumed),
    ]);
    if (!trace) return undefined;
    const unregister = upload ? parts.uploads?.register(trace.file) : undefined;
    attempts.set(job.id, (attempts.get(job.id) ?? 0) + 1);
    trace.write(startRecord(job, start, { id, at, attempt: attempts.get(job.id)!, appVersion: parts.appVersion }));

    let boundary: Promise<TranscriptEnd | undefined> | undefined;
    // The first call fixes the end of the transcript and later ones get the same promise. Normally
    // that is `end`; if the time limit runs out first, `copyInjected` does it.
    const markBoundary = () => (boundary ??= transcriptOf(job.sessionId));
    const lines = hearLines(trace, secrets);
    let endTurn = () => {};

    async function copyInjected(sessionId: string) {
      const write = (text: string) => trace!.writeText({ k: 'injected', sessionId, text });
      const end = await markBoundary();
      // A resumed session that had 5000 bytes and now has 8000 is read from byte 5000 to 7999. A
      // new session is read from 0. If a session was resumed but goes on under another id, its
      // file is read from 0 too, but only for records newer than the start of this turn.
      const isSame = start.resumed === sessionId;
      const since = start.resumed && !isSame ? at : undefined;
      if (end) for await (const line of injectedLines(end, isSame ? (before?.bytes ?? 0) : 0, since)) write(line);
      const hosted = factsOf(job.engine)?.bundled ? await parts.hostedRecords?.(job.projectPath, sessionId, at) : [];
      for (const added of hosted?.filter(isInjected) ?? []) write(JSON.stringify(added));
    }

    // The promise's function runs at once, so `endTurn` is already the real one when the watch is
    // handed out.
    open.set(job.id, {
      job,
      over: new Promise((settle) => (endTurn = settle)),
      async close(status) {
        // Read before the first `await`, so that these facts stay together even if the job changes
        // while its trace is being closed.
        const { changedFiles = [], failure = null, sessionId } = job;
        const { tokens, summary } = parts.figuresOf(job);
        const facts = { status, sessionId, failure, changedFiles, tokens };
        const whole = { ...summary, duration_ms: Date.now() - at };
        // Has to come before `trace.close`, since it still writes to the trace. If the copying
        // fails, the trace is closed all the same.
        if (sessionId) await copyInjected(sessionId).catch(without('runTraceTranscript'));
        try {
          const isWhole = await trace.close({ ...facts, summary: whole });
          if (isWhole && upload) await parts.uploads?.upload(job.projectPath, trace.file);
        } finally {
          // Runs after a failed close or upload too, so the file does not stay registered for
          // good.
          unregister?.();
        }
      },
    });
    // It was stopped while its trace was being opened.
    if (!isLive(job)) close(job.id, job.status, graceMs);
    return {
      ...lines,
      event() {},
      async end() {
        // The line break pushes out a last line of stderr that had none. The transcript's end is
        // then fixed before `endTurn` lets the closing go ahead.
        lines.stderr('\n');
        await markBoundary();
        endTurn();
      },
    };
  }

  return {
    watch: (job: JobRecord, start: PlannedStart) => begin(job, start).catch(without('runTraceOpen')),
    /** Hears of every change of a job. */
    follow(job: AgentJob) {
      if (isLive(job)) return;
      attempts.delete(job.id);
      close(job.id, job.status, graceMs);
    },
    /** Settles when every trace has its last line. */
    async end(): Promise<void> {
      // `close` takes entries out of `open` during the loop, which a Map allows. `closing` also
      // holds traces whose closing began earlier, so those are awaited as well.
      for (const [id, { job }] of open) close(id, job.status);
      await Promise.all(closing);
    },
  };
}

/** A run goes on without its trace. */
const without =
  (place: string) =>
  (failure: unknown): undefined => {
    noteError(failure, place);
  };

/**
 * Without a known session the id is taken from the arguments. In `['--session-id', 's1']` the
 * index 0 + 1 points to `s1`; if the flag is missing, -1 + 1 is 0, so `args.length` is used, which
 * finds nothing and leaves null.
 */
function startRecord(
  job: JobRecord,
  start: PlannedStart,
  own: { id: string; at: Epoch; attempt: number; appVersion: string },
) {
  // The defaults are null because JSON leaves out undefined fields.
  const { engine, model = null, effort = null, kind, instruction, runId = null, sessionId } = job;
  const { args, bin, prompt, resumed = null, system = null } = start;
  return {
    k: 'start',
    schemaVersion: 1,
    ...own,
    attemptId: own.id,
    jobId: job.own.logged.id ?? job.id,
    posthogRunId: runId,
    engine,
    sessionId: resumed ?? sessionId ?? args[args.indexOf('--session-id') + 1 || args.length] ?? null,
    model,
    effort,
    kind,
    instruction,
    resumeFrom: resumed,
    scope: 'desktop-supplied',
    prompt,
    system,
    bin,
    args,
  };
}

function hearLines(trace: TraceWriter, secrets: () => Iterable<string>): Pick<TurnWatch, 'line' | 'stderr'> {
  // One hider serves both streams, as it has to remember the end of earlier pieces to find a
  // secret that is spread over several lines.
  const hide = createStreamHider(secrets);
  let unfinished = '';
  const write = (s: 'out' | 'err', text: string) => {
    if (text.trim() && !isAppliedSettings(text)) trace.writeText({ k: 'line', s, text: hide(text.replace(/\r$/, '')) });
  };
  return {
    line: (text) => write('out', text),
    // Chunks may break off anywhere: `ab\ncd` writes `ab` and keeps `cd`, and a following `e\n`
    // then writes `cde`.
    stderr(chunk) {
      const lines = (unfinished + chunk).split('\n');
      unfinished = lines.pop()!;
      for (const line of lines) write('err', line);
    },
  };
}
