import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { RunFailure } from '@vantora/system/process/runFile.ts';
import { marksOf } from '@vantora/system/reports/markFailure.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';
import { existsSync } from 'node:fs';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { fetchFailureDetail } from './fetchFailure.ts';

const stillFetchingMs = 60_000;

/** What a command that needs the browser prints while there is none. */
export const BROWSER_LINES = {
  downloading:
    'Vantora is still getting its browser ready (about 260 MB, first run only). The download keeps going in the app: run this same command again in a minute or two.',
  blocked:
    'Vantora is still getting its browser ready, and an earlier try made no progress for 20 minutes, so the download may be blocked: check the internet connection, then run this same command again.',
  failed:
    "Vantora could not get its browser ready (see the app's log). Check the internet connection, then run this same command again: the app tries the download afresh.",
};

const warmFilm = `<div data-composition-id="warm" data-width="320" data-height="180" data-duration="1">Vantora</div>`;

export interface BrowserHost {
  /** The version of the tool. */
  version: string;
  /** Remembers for which version the browser was found to start, and the tool was warmed. */
  markFile: string;
  /** Runs the tool to its end, within a limit; answers what it printed. */
  run: (args: string[], cwd?: string) => Promise<string>;
  /** Puts the app's own copy of the browser in place, where this version has one; answers whether it has. */
  settleOwnCopy: () => Promise<boolean>;
  log: (line: string) => void;
}

type Outcome =
  | { outcome: 'ready' | 'cached'; program: string }
  | { outcome: 'failed' | 'stalled'; reason: string; failure: unknown };

/** Gets the browser that films are recorded in ready, once, for all who wait. After a failure the next one tries anew. */
export function createCliBrowser(host: BrowserHost) {
  const { version, markFile, run, log } = host;
  let fetching: Promise<Outcome> | undefined;
  /** Its program, once it was found to start. */
  let ready: string | undefined;
  let hasStalled = false;
  let problem = 'setting_up';

  const readMark = async () => {
    const mark = (await readJsonOr(markFile, null).catch(() => null)) as {
      cli?: unknown;
      program?: unknown;
      warm?: unknown;
    } | null;
    return mark?.cli === version && typeof mark.program === 'string' && existsSync(mark.program)
      ? { ...mark, program: mark.program }
      : undefined;
  };
  const keepMark = (mark: object) =>
    writeJson(markFile, mark).catch((failure: unknown) => noteError(failure, 'cliBrowserMark'));

  async function attempt(times: Record<string, string | number>): Promise<Outcome> {
    let reason = 'app-browser';
    try {
      const began = Date.now();
      if (await host.settleOwnCopy()) Object.assign(times, { own_copy: 'placed', own_copy_ms: Date.now() - began });
      const settled = Date.now();
      const mark = await readMark();
      times.mark_read_ms = Date.now() - settled;
      if (mark) return { outcome: 'cached', program: mark.program };
      reason = 'other';
      const { program } = JSON.parse(await run(['browser', 'ensure', '--json'])) as { program: string };
      await keepMark({ cli: version, program });
      return { outcome: 'ready', program };
    } catch (failure) {
      log(`[cli browser] fetch failed: ${(failure as Error).message.slice(-400)}`);
      const cause = (failure as Error).cause ?? failure;
      const isStall = [failure, cause].some((one) => (one as { reason?: unknown }).reason === 'timeout');
      return { outcome: isStall ? 'stalled' : 'failed', reason, failure };
    }
  }

  function fetch(): Promise<Outcome> {
    if (fetching) return fetching;
    const began = Date.now();
    const slow = setTimeout(
      () => log(`[cli browser] still fetching after ${stillFetchingMs / 1000}s`),
      stillFetchingMs,
    ).unref();
    const times = {};
    return (fetching = attempt(times).then((end) => {
      clearTimeout(slow);
      track('desktop_cli_browser_fetch', {
        outcome: end.outcome,
        took_s: secondsSince(began),
        ...times,
        ...('failure' in end && failureFacts(end)),
      });
      ready = 'program' in end ? end.program : undefined;
      problem = 'reason' in end ? end.reason : 'setting_up';
      hasStalled = !ready && (hasStalled || (end.outcome === 'stalled' && end.reason === 'app-browser'));
      if (ready) warm().catch((failure: unknown) => noteError(failure, 'cliWarm'));
      else fetching = undefined;
      return end;
    }));
  }

  /** The first start of a new version reads all of it from the disk; better now than while an agent waits. */
  async function warm(): Promise<void> {
    const mark = await readMark();
    if (!mark || mark.warm) return;
    const began = Date.now();
    const folder = await mkdtemp(join(tmpdir(), 'vna-warm-'));
    try {
      await writeFile(join(folder, FILM_PAGE), warmFilm);
      const outcome = await run(['snapshot', '--at', '0.5', '--no-end', '--describe', 'false'], folder).then(
        () => 'ready',
        (failure: unknown) => (failure instanceof RunFailure && failure.reason === 'timeout' ? 'stalled' : 'failed'),
      );
      track('desktop_cli_warm', { outcome, took_s: secondsSince(began) });
      if (outcome === 'ready') await keepMark({ ...mark, warm: true });
    } finally {
      await rm(folder, { recursive: true, force: true });
    }
  }

  return {
    fetch,
    /** Why there is none yet, for reports. */
    problem: () => problem,
    /**
     * Settles when the browser can be started. Whoever leaves, by its signal or after `patienceMs`, leaves the fetch
     * going. An export is refused with a sentence for the person, an agent's step with one of `BROWSER_LINES`.
     */
    async wait(step: 'check' | 'render' | 'agent_step', signal: AbortSignal, patienceMs?: number): Promise<void> {
      if (ready && existsSync(ready)) return;
      // The person may have cleared it away since.
      if (ready) ready = fetching = undefined;
      const began = Date.now();
      const leaving = AbortSignal.any([signal, ...(patienceMs === undefined ? [] : [timeLimit(patienceMs)])]);
      const left = new Promise<undefined>((settle) =>
        leaving.addEventListener('abort', () => settle(undefined), { once: true }),
      );
      const end = leaving.aborted ? undefined : await Promise.race([fetch(), left]);
      track('desktop_cli_browser_waited', { step, waited_s: secondsSince(began) });
      signal.throwIfAborted();
      if (!end) throw new Refusal(BROWSER_LINES[hasStalled ? 'blocked' : 'downloading']);
      if ('failure' in end)
        throw new Refusal(step === 'render' ? browserWords(end.failure) : BROWSER_LINES.failed, { cause: end.failure });
    },
  };
}

const secondsSince = (began: number) => Math.round((Date.now() - began) / 1000);

function failureFacts({ reason, failure }: { reason: string; failure: unknown }) {
  const ownCopy = Object.entries(marksOf(failure)).filter(([name]) => name.startsWith('own_copy_'));
  const how =
    failure instanceof RunFailure
      ? { step: 'exit', ...fetchFailureDetail(failure.stderr, failure.code) }
      : { step: 'threw', ...fetchFailureDetail((failure as Error).message) };
  return { reason, ...how, ...(ownCopy.length > 0 && { own_copy: 'failed', ...Object.fromEntries(ownCopy) }) };
}

function browserWords(failure: unknown): string {
  const { message, cause } = failure as Error;
  if (failure instanceof RunFailure) return failure.stderr.trim().split('\n').at(-1) || message;
  const couldNot = "Vantora couldn't download the browser it records your video in";
  switch (marksOf(failure).own_copy_failure) {
    case 'download':
      return `${couldNot}: this computer can't reach its download server (${cause instanceof Error ? cause.message : message}). Check your internet connection, then export again.`;
    case 'space':
      return `${couldNot}: this disk is full. Free up space, then export again.`;
    default:
      return `${couldNot}: ${message} Export again to have it fetched anew.`;
  }
}
