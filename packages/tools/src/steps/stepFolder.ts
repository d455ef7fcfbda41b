import {
  aliveForMs,
  appSteps,
  stepFiles,
  type StepAnswer,
  type StepRequest,
} from '@vantora/studio-contracts/runs/stepFiles.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readInside, writeInside } from '@vantora/system/files/insideProject.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { noteGuardRefusal } from '@vantora/system/reports/noteGuardRefusal.ts';
import { track } from '@vantora/system/reports/track.ts';
import { closeSync, constants, type FSWatcher, openSync, renameSync, watch, writeSync } from 'node:fs';
import { chmod, mkdir, readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { z } from 'zod';

import { isSame } from '@vantora/runs/runRights.ts';
import { createStepGate, gatedSteps, type StepGate } from './stepGate.ts';
import { StepRefused } from './stepRefusal.ts';

const lookEveryMs = 500;
/** When the computer wakes, every sign is old until its shell has had a moment. */
const looksMissed = 3;
const retryMs = 1000;
const mostProgress = 65_536;
const prepareOption = '--prepare-media';
/** In a line of the run's own, a step waits as long as the one before it may work. */
const ownLineWaitMs = 2 * 60 * 60_000;

const request = z.object({
  token: z.string(),
  step: z.enum(appSteps),
  args: z.array(z.string()),
  cwd: z.string(),
  toolContext: z.string().optional(),
});

export interface StepProgress {
  /** Ends when nobody waits for the answer any more. */
  signal: AbortSignal;
  /** Reaches the agent while it waits. */
  onProgress: (text: string) => void;
  onStage: (stage: string) => void;
}

export interface StepFolderParts {
  folder: Folder;
  token: string;
  /** The app's one, for checks and snapshots. */
  gate: StepGate;
  /** Does the work; what it throws is told to the agent. */
  perform: (request: StepRequest, progress: StepProgress) => Promise<StepAnswer>;
  /** The turn that works now. A chat's agent outlives its turns, and so does its folder. */
  turn?: () => { agent: string; stopped: AbortSignal } | undefined;
  /** For the report of a step that nobody waits for: a shell that has ended, or one that stands still. */
  toolsLive?: () => Promise<boolean | undefined>;
}

/** Answers what the `vantora` command asks for in a run's folder, each request once. Answers how to end it. */
export async function serveStepFolder({
  folder,
  token,
  gate,
  perform,
  turn,
  toolsLive,
}: StepFolderParts): Promise<() => Promise<void>> {
  await mkdir(folder, { recursive: true });
  await chmod(folder, 0o700);
  const ended = new AbortController();
  const taken = new Set<string>();
  const [renders, prepares, others] = [
    createStepGate(ownLineWaitMs),
    createStepGate(ownLineWaitMs),
    createStepGate(ownLineWaitMs),
  ];
  function gateOf({ step, args }: StepRequest) {
    // Copies take minutes, in which no other agent could check its film.
    if (step === 'check' && args.includes(prepareOption)) return prepares;
    if (gatedSteps.includes(step)) return gate;
    return ['render', 'capture'].includes(step) ? renders : others;
  }

  /** Nobody may wait any more: the agent's shell was closed, or the agent has given up on it. */
  async function isAwaited(id: string): Promise<boolean> {
    const alive = await stat(join(folder, id + stepFiles.alive)).catch(() => undefined);
    return alive !== undefined && Date.now() - alive.mtimeMs < aliveForMs;
  }

  async function whileAwaited<Result>(
    id: string,
    stopped: AbortSignal,
    work: (signal: AbortSignal) => Promise<Result>,
  ): Promise<Result> {
    const left = new AbortController();
    let missed = 0;
    const note = (is: boolean) => {
      missed = is ? 0 : missed + 1;
      if (missed === looksMissed) left.abort(new Left());
    };
    const look = setInterval(() => void isAwaited(id).then(note), lookEveryMs);
    try {
      if (!(await isAwaited(id))) throw new Left();
      return await work(AbortSignal.any([stopped, left.signal]));
    } finally {
      clearInterval(look);
    }
  }

  async function answer(id: string, asked: StepRequest): Promise<void> {
    const { step } = asked;
    const file = (kind: keyof typeof stepFiles) => join(folder, id + stepFiles[kind]);
    const began = Date.now();
    let [stage, hasBegun] = ['none', false];
    let queued: Promise<unknown> = Promise.resolve();
    const queue = (write: () => Promise<unknown>) => (queued = queued.then(write).catch(() => undefined));
    const tellQueue = (behind: { step: string }[], seconds: number) =>
      void queue(() => writeInside(folder, id + stepFiles.queue, JSON.stringify({ behind, start_wait_s: seconds })));
    const leaveQueue = () => queue(() => rm(file('queue'), { force: true }));
    const progress = relayTo(file('progress'));
    const { agent, stopped: byPerson = ended.signal } = turn?.() ?? {};
    const stopped = AbortSignal.any([ended.signal, byPerson]);
    const line = gateOf(asked);
    const done = await whileAwaited(id, stopped, (signal) =>
      line.pass({ step, signal, stage: () => stage, tellQueue, preparesMedia: line === prepares }, async () => {
        hasBegun = true;
        await leaveQueue();
        return perform(asked, { signal, onProgress: progress, onStage: (now) => (stage = now) });
      }),
    ).catch((failure: unknown) =>
      failure instanceof Left || stopped.aborted ? undefined : refusal(failure, { agent, folder, step }),
    );
    await leaveQueue();
    if (done) return saveAnswer(folder, id, done, ended.signal);

    await Promise.allSettled([file('alive'), file('progress')].map((path) => rm(path, { force: true })));
    const by = stopped.aborted ? 'run_stopped' : 'shell_gone';
    track('desktop_step_left', {
      step,
      kind: hasBegun ? 'stopped' : 'skipped',
      by,
      tools_live: await toolsLive?.(),
      stage,
      held_s: Math.round((Date.now() - began) / 1000),
    });
  }

  async function take(name: string): Promise<void> {
    const id = name.slice(0, -stepFiles.request.length);
    const read = await readInside(folder, name)
      .then((text) => request.parse(JSON.parse(String(text))))
      .catch(() => undefined);
    await rm(join(folder, name), { force: true });
    if (read && isSame(read.token, token)) return answer(id, read);
    track('desktop_step_refused', { step: read?.step, why: read ? 'token' : 'form', agent: turn?.()?.agent });
    return saveAnswer(
      folder,
      id,
      { stdout: '', stderr: 'The app does not know this request.\n', code: 1 },
      ended.signal,
    );
  }

  async function scan(): Promise<void> {
    for (const name of await readdir(folder).catch(() => [])) {
      if (name.endsWith(stepFiles.noSpace)) {
        const count = () => track('desktop_step_no_space', { step: name.split('.').at(-2) ?? '' });
        await rm(join(folder, name)).then(count, () => undefined);
      }
      if (!name.endsWith(stepFiles.request) || taken.has(name) || ended.signal.aborted) continue;
      taken.add(name);
      void take(name).catch((failure: unknown) => noteError(failure, 'agentStep'));
    }
  }

  const stop = follow(folder, () => void scan());
  return async () => {
    ended.abort(new Error('The run has ended.'));
    stop();
    await rm(putAside(folder), { recursive: true, force: true }).catch((failure: unknown) =>
      noteError(failure, 'stepFolder'),
    );
  };
}

/** Emptied in its place, it would tell a command that waits to ask again, and that command could fill it anew. */
function putAside(folder: Folder): Folder {
  try {
    renameSync(folder, `${folder}-ended`);
    return `${folder}-ended`;
  } catch {
    return folder;
  }
}

class Left extends Error {}

function refusal(
  failure: unknown,
  { agent, folder, step }: { agent?: string; folder: Folder; step: string },
): StepAnswer {
  if (failure instanceof StepRefused) {
    const { why } = failure;
    track('desktop_step_refused', { step, why, agent });
    if (why === 'outside' || why === 'stray_shell') noteGuardRefusal('step', why, folder);
  }
  return { stdout: '', stderr: `${failure instanceof Error ? failure.message : String(failure)}\n`, code: 1 };
}

/** The folder is the agent's to write in: a link that it leaves there is not followed. */
function relayTo(file: string): StepProgress['onProgress'] {
  const flag =
    constants.O_WRONLY |
    constants.O_APPEND |
    constants.O_CREAT |
    (constants.O_NOFOLLOW ?? 0) |
    (constants.O_NONBLOCK ?? 0);
  let written = 0;
  return (text) => {
    if (written >= mostProgress) return;
    written += Buffer.byteLength(text);
    try {
      const opened = openSync(file, flag, 0o600);
      try {
        writeSync(opened, text);
      } finally {
        closeSync(opened);
      }
    } catch (failure) {
      written = Infinity;
      noteError(failure, 'stepProgress');
    }
  };
}

/** Where the system cannot tell of changes, the folder is looked at now and then. */
function follow(folder: Folder, look: () => void): () => void {
  let watcher: FSWatcher | undefined;
  let poll: NodeJS.Timeout | undefined;
  const pollInstead = (failure: unknown) => {
    noteError(failure, 'stepWatch');
    watcher?.close();
    poll ??= setInterval(look, lookEveryMs).unref();
  };
  try {
    watcher = watch(folder, look);
    watcher.on('error', pollInstead);
  } catch (failure) {
    pollInstead(failure);
  }
  look();
  return () => {
    watcher?.close();
    clearInterval(poll);
  };
}

/** A full disk may have room again; a folder that is gone has nobody who waits. */
async function saveAnswer(folder: Folder, id: string, answer: StepAnswer, ended: AbortSignal): Promise<void> {
  let isTold = false;
  while (!ended.aborted) {
    try {
      await writeInside(folder, id + stepFiles.answer, JSON.stringify(answer));
      return;
    } catch (failure) {
      if (codeOf(failure) === 'ENOENT') return;
      if (!isTold) noteError(failure, 'stepAnswer');
      isTold = true;
      await wait(retryMs, undefined, { ref: false });
    }
  }
}
