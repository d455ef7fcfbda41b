/*
 * Serves a folder in which requests arrive as files and answers are written back as files. A
 * watcher, or a timer where watching fails, sets off a scan; the scan hands each new request to
 * take, which checks form and token, and answer then sends it through the gate to perform. The
 * files of one request share an id and differ in their suffix. A request counts as long as its
 * alive file is fresh and the run has not ended; either end aborts the signal that the gate and
 * the work get.
 */
import {
  aliveForMs,
  appSteps,
  stepFiles,
  type StepAnswer,
  type StepRequest,
} from '@vantora/studio-contracts/runs/stepFiles.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { writeJson } from '@vantora/system/files/jsonFile.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';
import { type FSWatcher, watch } from 'node:fs';
import { chmod, mkdir, readFile, readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { z } from 'zod';

import { isSame } from '../runRights.ts';
import type { StepGate } from './stepGate.ts';

const lookEveryMs = 500;
const retryMs = 1000;

const request = z.object({
  token: z.string(),
  step: z.enum(appSteps),
  args: z.array(z.string()),
  cwd: z.string(),
});

export interface StepFolderParts {
  folder: Folder;
  /**
   * A request with another token is answered with code 1 and does not reach the gate.
   */
  token: string;
  gate: StepGate;
  /** Does the work; what it throws is told to the agent. */
  perform: (request: StepRequest, signal: AbortSignal) => Promise<StepAnswer>;
}

/** Answers what the `vantora` command asks for in a run's folder, each request once. Answers how to end it. */
export async function serveStepFolder({ folder, token, gate, perform }: StepFolderParts): Promise<() => Promise<void>> {
  await mkdir(folder, { recursive: true });
  // mkdir leaves the mode of a folder that exists already, so it is set here either way.
  await chmod(folder, 0o700);
  const ended = new AbortController();
  // Names stay in here until the run ends: scans may overlap, and a later one can still list a
  // request file that is about to be removed.
  const taken = new Set<string>();

  /** Nobody may wait any more: the agent's shell was closed, or the agent has given up on it. */
  async function isAwaited(id: string): Promise<boolean> {
    const alive = await stat(join(folder, id + stepFiles.alive)).catch(() => undefined);
    return alive !== undefined && Date.now() - alive.mtimeMs < aliveForMs;
  }

  async function whileAwaited<Result>(id: string, work: (signal: AbortSignal) => Promise<Result>): Promise<Result> {
    const left = new AbortController();
    // Looks again every half second, so that a step still waiting in the gate gives up its place
    // once its shell is gone.
    const look = setInterval(() => void isAwaited(id).then((is) => is || left.abort(new Left())), lookEveryMs);
    try {
      // A request that is stale from the start must not enter the gate.
      if (!(await isAwaited(id))) throw new Left();
      return await work(AbortSignal.any([ended.signal, left.signal]));
    } finally {
      clearInterval(look);
    }
  }

  async function answer(id: string, asked: StepRequest): Promise<void> {
    const began = Date.now();
    // The queue file only informs, so a failed write must not fail the step.
    const tellQueue = (behind: { step: string }[], seconds: number) =>
      void writeJson(join(folder, id + stepFiles.queue), { behind, start_wait_s: seconds }).catch(() => undefined);
    try {
      const done = await whileAwaited(id, (signal) =>
        gate.pass({ step: asked.step, signal, tellQueue }, () => perform(asked, signal)),
      );
      await saveAnswer(join(folder, id + stepFiles.answer), done, ended.signal);
    } catch (failure) {
      // The abort reason comes back out of the gate as the failure, so a Left here means that
      // nobody would read an answer, and none is written.
      if (failure instanceof Left || ended.signal.aborted) {
        const by = ended.signal.aborted ? 'run_stopped' : 'shell_gone';
        track('desktop_step_left', { step: asked.step, by, held_s: Math.round((Date.now() - began) / 1000) });
        await rm(join(folder, id + stepFiles.alive), { force: true }).catch(() => undefined);
        return;
      }
      const told = failure instanceof Error ? failure.message : String(failure);
      const refusal = { stdout: '', stderr: `${told}\n`, code: 1 };
      await saveAnswer(join(folder, id + stepFiles.answer), refusal, ended.signal);
    }
  }

  async function take(name: string): Promise<void> {
    const id = name.slice(0, -stepFiles.request.length);
    const file = join(folder, name);
    const read = request.safeParse(JSON.parse(await readFile(file, 'utf8')));
    await rm(file, { force: true });
    if (read.success && isSame(read.data.token, token)) return answer(id, read.data);
    track('desktop_step_refused', { why: read.success ? 'token' : 'form' });
    const refusal = { stdout: '', stderr: 'The app does not know this request.\n', code: 1 };
    return saveAnswer(join(folder, id + stepFiles.answer), refusal, ended.signal);
  }

  async function scan(): Promise<void> {
    for (const name of await readdir(folder).catch(() => [])) {
      if (name.endsWith(stepFiles.noSpace)) {
        await rm(join(folder, name), { force: true });
        track('desktop_step_no_space', { step: name.split('.').at(-2) ?? '' });
      }
      if (!name.endsWith(stepFiles.request) || taken.has(name) || ended.signal.aborted) continue;
      // No await stands between the test and this line, so two scans cannot both take a name.
      taken.add(name);
      void take(name).catch((failure: unknown) => noteError(failure, 'agentStep'));
    }
  }

  const stop = follow(folder, () => void scan());
  return async () => {
    // The abort comes first: steps in the gate leave and saveAnswer stops retrying before the
    // folder goes.
    ended.abort(new Error('The run has ended.'));
    stop();
    await rm(folder, { recursive: true, force: true }).catch((failure: unknown) => noteError(failure, 'stepFolder'));
  };
}

class Left extends Error {}

/** Where the system cannot tell of changes, the folder is looked at now and then. */
function follow(folder: Folder, look: () => void): () => void {
  let watcher: FSWatcher | undefined;
  let poll: NodeJS.Timeout | undefined;
  const pollInstead = (failure: unknown) => {
    noteError(failure, 'stepWatch');
    watcher?.close();
    // Several error events still make only one timer, and unref lets the process end while it
    // runs.
    poll ??= setInterval(look, lookEveryMs).unref();
  };
  try {
    watcher = watch(folder, look);
    watcher.on('error', pollInstead);
  } catch (failure) {
    pollInstead(failure);
  }
  // Requests that were there before the watch began set off no event.
  look();
  return () => {
    watcher?.close();
    clearInterval(poll);
  };
}

/** A full disk may have room again; a folder that is gone has nobody who waits. */
async function saveAnswer(file: string, answer: StepAnswer, ended: AbortSignal): Promise<void> {
  let isTold = false;
  while (!ended.aborted) {
    try {
      return await writeJson(file, answer);
    } catch (failure) {
      if (codeOf(failure) === 'ENOENT') return;
      // Only the first failure is reported; the write is tried again after a second until it works
      // or the run ends.
      if (!isTold) noteError(failure, 'stepAnswer');
      isTold = true;
      await wait(retryMs, undefined, { ref: false });
    }
  }
}
