import { parseObject } from '@vantora/agents/parsers/parser.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { track } from '@vantora/system/reports/track.ts';
import { randomUUID } from 'node:crypto';
import { mkdir, readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { captureSite, type CommandEnd, sweepCaptures } from './captureSite.ts';
import { createSharedRuns } from './sharedRuns.ts';
import { type CommandRun, runCommand } from '../steps/runCommand.ts';
import { createCheckSlots } from '../slots.ts';
import type { CheckReport } from './findings.ts';

interface CommandParts {
  command: (args: readonly string[]) => { program: string; args: string[]; env: NodeJS.ProcessEnv };
  /** Settles when the browser that plays films is there; fails where it cannot be had in time. */
  browserReady?: (signal: AbortSignal, patienceMs: number) => Promise<void>;
  signatureOf: (project: Folder) => Promise<string>;
  captures: Folder;
  /** For what the tool has made and the app has not yet put in its place. No agent may write there. */
  unplaced: Folder;
}

interface CommandOptions extends Pick<CommandRun, 'onProgress' | 'onStage'> {
  /** For the wait and the run together. */
  budgetMs?: number;
  env?: NodeJS.ProcessEnv;
  input?: string;
  cwd?: Folder;
}

const slotWaitMs = 2 * 60_000;
const quietMs = 5 * 60_000;
const usualBudgetMs = 5 * 60_000;
/** They open no browser. */
const withoutSlot = new Set(['lint', 'history', 'init', 'media-treatment']);

/** Runs of `vantora` on behalf of agents and of the check after a turn, a few at a time. */
export function createCommandRuns({ browserReady, command, signatureOf, captures, unplaced }: CommandParts) {
  // Each opens a browser of its own: more at once would make the person's preview stutter.
  const slots = createCheckSlots(2, (waited_ms, refused) => track('desktop_check_slot_wait', { waited_ms, refused }));
  const shared = createSharedRuns<CheckReport>();
  const inUse = new Set<string>();
  const remove = (name: string) => rm(join(unplaced, name), { recursive: true, force: true, maxRetries: 3 });

  /** Any exit code is an answer. */
  async function run(given: readonly string[], signal: AbortSignal, options: CommandOptions = {}): Promise<CommandEnd> {
    const { budgetMs = usualBudgetMs, ...rest } = options;
    const [subcommand = ''] = given;
    const until = Date.now() + budgetMs;
    const tooLong = () =>
      new Refusal(`vantora ${subcommand} ran past its ${Math.round(budgetMs / 1000)} seconds and was stopped.`);
    function start(): Promise<CommandEnd> {
      const { env, ...program } = command(given);
      const runMs = until - Date.now();
      if (runMs <= 0) return Promise.reject(tooLong());
      const whole = { ...program, env: { ...env, ...rest.env } };
      return runCommand({
        ...rest,
        name: `vantora ${subcommand}`,
        command: whole,
        signal,
        limits: { runMs, quietMs, askedMs: budgetMs },
      });
    }
    if (withoutSlot.has(subcommand)) return start();
    await browserReady?.(signal, budgetMs);
    const left = Math.max(0, until - Date.now());
    // Whoever has asked for hours has the time to wait for its turn.
    return slots.withSlot(signal, options.budgetMs === undefined ? Math.min(left, slotWaitMs) : left, start);
  }

  return {
    run,
    withSlot: slots.withSlot,
    /**
     * Reads the film, or one page of it, and plays it unless `plays` is false. Those who ask about the same files at the
     * same time share one check.
     */
    async check(
      project: Folder,
      signal: AbortSignal,
      { page, plays = true }: { page?: ProjectPath; plays?: boolean } = {},
    ): Promise<CheckReport> {
      const asked = [plays ? 'check' : 'lint', project, ...(page === undefined ? [] : [`--composition=${page}`])];
      return shared([...asked, await signatureOf(project)].join('\n'), signal, async (own) => {
        const { stdout, stderr } = await run([...asked, '--json'], own);
        return parseObject(stdout) ?? { error: stderr.trim() };
      });
    },
    capture: (address: string, signal: AbortSignal) => captureSite(address, captures, (args) => run(args, signal)),
    /** Lends an empty folder that is out of the agents' reach. */
    async withOwnFolder<Result>(work: (folder: Folder) => Promise<Result>): Promise<Result> {
      const name = randomUUID();
      inUse.add(name);
      try {
        await mkdir(join(unplaced, name), { recursive: true });
        return await work(join(unplaced, name));
      } finally {
        inUse.delete(name);
        await remove(name).catch(() => undefined); // the next start sweeps it
      }
    },
    async sweep(): Promise<void> {
      for (const name of await readdir(unplaced).catch(() => [])) if (!inUse.has(name)) await remove(name);
      await sweepCaptures(captures);
    },
  };
}

export type CommandRuns = ReturnType<typeof createCommandRuns>;
