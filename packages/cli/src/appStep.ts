/*
 * Hands a step to a running app through files in a shared folder and waits there for the answer.
 * The files of one request share a random id. The process writes a sign of life, then the request,
 * and polls until the answer appears, passing on progress and queue news on stderr meanwhile. It
 * remembers between looks how much progress it has told, so that only new text is printed. Every
 * way of giving up removes the request and the sign, and ends in exit code 1.
 */
import {
  aliveEveryMs,
  type AppStep,
  appSteps,
  stepFiles,
  stepFolderVariable,
  stepTokenVariable,
  toolContextVariable,
  type StepAnswer,
  type StepQueue,
} from '@vantora/studio-contracts/runs/stepFiles.ts';
import { randomUUID } from 'node:crypto';
import { existsSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { noteCommand, noteToolEvents } from './toolEvents.ts';

const lookEveryMs = 200;
/** Most answers come within a moment. */
const quickLooks = { everyMs: 40, forMs: 2000 };
const repeatMs = 15_000;
/** An app that is alive takes a request at once; its work may last. */
const takeWithinMs = 20_000;
/**
 * Counts from the request, not from the moment it was taken: 130 minutes for the long steps, 10
 * for the others.
 */
const answerWithinMs = (step: AppStep) => (['render', 'transcribe', 'media-tools'].includes(step) ? 130 : 10) * 60_000;

/** Whether the app does this for the agent that called. */
export function isAppStep(step: string, env = process.env): step is AppStep {
  return Boolean(env[stepFolderVariable]) && appSteps.includes(step as AppStep);
}

/** Hands a step to the app, tells why it takes its time, and answers the exit code. */
export async function runAppStep(step: AppStep, args: readonly string[], env = process.env): Promise<number> {
  const folder = env[stepFolderVariable]!;
  const id = randomUUID();
  const file = (kind: keyof typeof stepFiles) => join(folder, `${id}${stepFiles[kind]}`);
  const say = (text: string) => void process.stderr.write(text);
  let told = '';
  // Zero makes the first touch write at once; later ones wait until aliveEveryMs has passed.
  let touched = 0;
  const touch = () => {
    if (Date.now() - touched < aliveEveryMs) return;
    try {
      writeFileSync(file('alive'), '');
      touched = Date.now();
    } catch {
      // Tried again with the next look.
    }
  };
  // Expects the progress file only to grow: with 8 characters told and 20 there, the last 12 are
  // printed.
  const relay = () => {
    const text = readOr(file('progress'), '');
    if (text.length <= told.length) return;
    say(text.slice(told.length));
    told = text;
  };
  const giveUp = (why: string) => {
    for (const kind of ['request', 'alive'] as const) rmSync(file(kind), { force: true });
    say(`${step}: ${why}\n`);
    return 1;
  };

  // Comes before the request, so that the app finds a sign of life as soon as it sees one.
  touch();
  try {
    const request = {
      token: env[stepTokenVariable] ?? '',
      step,
      args,
      cwd: process.cwd(),
      toolContext: env[toolContextVariable],
    };
    // Written aside and then renamed, so that a half-written request is never read. It holds the
    // token, hence the owner-only mode.
    writeFileSync(`${file('request')}.part`, JSON.stringify(request), { mode: 0o600 });
    renameSync(`${file('request')}.part`, file('request'));
  } catch (failure) {
    rmSync(`${file('request')}.part`, { force: true });
    // An empty file may still fit on a full disk, so its name alone carries the step.
    if ((failure as NodeJS.ErrnoException).code === 'ENOSPC')
      await writeFile(join(folder, `${id}.${step}${stepFiles.noSpace}`), '').catch(() => {});
    if (!existsSync(folder)) return giveUp('the run that asked has ended.');
    return giveUp(`the request could not be written: ${(failure as Error).message}`);
  }

  const began = Date.now();
  const waiting = { since: 0, spoke: 0 };
  while (!existsSync(file('answer'))) {
    sayWaiting(step, file('queue'), waiting, say);
    relay();
    // The app takes the sign away when it has left the step: nobody would answer any more.
    const isLeft = touched && !existsSync(file('alive'));
    // Asked before isLeft is acted on, since a folder that is gone takes the sign with it and
    // would be reported as a lost command.
    if (!existsSync(folder)) return giveUp('the run that asked has ended.');
    if (isLeft) return giveUp('the app lost sight of this command. Run it again.');
    // The request file disappears once it is taken. After 25 s a check gives up if the file is
    // still there, and otherwise waits on.
    const limit = existsSync(file('request')) ? takeWithinMs : answerWithinMs(step);
    if (Date.now() - began > limit) return giveUp('the app does not answer. Go on without it.');
    touch();
    await wait(Date.now() - began < quickLooks.forMs ? quickLooks.everyMs : lookEveryMs);
  }
  rmSync(file('alive'), { force: true });
  const {
    stdout = '',
    stderr = '',
    code = 1,
    toolEvents,
  } = JSON.parse(readFileSync(file('answer'), 'utf8')) as Partial<StepAnswer>;
  // Catches what was printed since the last look, and must come before told is compared with
  // stderr below.
  relay();
  for (const kind of ['answer', 'progress', 'queue'] as const) rmSync(file(kind), { force: true });
  process.stdout.write(stdout);
  // What the work printed meanwhile has been told already.
  say(stderr.startsWith(told) ? stderr.slice(told.length) : stderr);
  if (toolEvents) noteToolEvents(toolEvents, env);
  else noteCommand(step, code, Date.now() - began, env);
  return code;
}

/** Why nothing happens yet: once at first, then now and then. */
function sayWaiting(
  step: string,
  queueFile: string,
  waiting: { since: number; spoke: number },
  say: (text: string) => void,
  now = Date.now(),
): void {
  let queue: StepQueue;
  try {
    queue = JSON.parse(readOr(queueFile, '{}')) as StepQueue;
  } catch {
    // Unreadable as JSON for now; the next look tries again.
    return;
  }
  const names = (queue.behind ?? []).map((other) => other.step).join(' and ');
  const limit = queue.start_wait_s;
  // A missing queue file reads as '{}' and gives no names, so nothing is said.
  if (!names || (waiting.since && now - waiting.spoke < repeatMs)) return;
  const first = !waiting.since;
  waiting.since ||= now;
  waiting.spoke = now;
  if (first) {
    const end = limit ? `; if nothing ahead of it starts for ${limit} s, the app gives up waiting` : '';
    return say(`${step}: waiting for ${names} to finish. The app runs one check or snapshot at a time${end}.\n`);
  }
  const end = limit ? ` (the app gives up if nothing ahead starts for ${limit} s)` : '';
  // Whole seconds, rounded down: 15,400 ms are told as 15 s.
  say(`${step}: still waiting for ${names}, ${Math.floor((now - waiting.since) / 1000)} s so far${end}.\n`);
}

function readOr(file: string, other: string): string {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return other;
  }
}
