/*
 * Carries out one setup step, an installation or a sign-in, as a child process, and keeps the
 * current one in `running`. `run` checks the step, makes room for it and starts carryOut, which
 * prepares the command, waits for the person's yes, runs it and turns its end into a result.
 * Meanwhile `join` shares that result, the sign-in getters wait on the reader that is fed with the
 * output, and `paste` writes to the child's input. Cancelling goes through the step's
 * AbortController and gives a `cancelled` answer.
 */
import type { SetupResult } from '@vantora/studio-contracts/agents/engineList.ts';
import { type SetupKind, readSetupStep } from '@vantora/studio-contracts/agents/setupStep.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Child } from '@vantora/system/process/startChild.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';
import { statfs } from 'node:fs/promises';
import { homedir } from 'node:os';

import { isEngine } from '../engines.ts';
import { type EngineId, engineFacts } from '../engineFacts.data.ts';
import type { AgentEnvironment } from '../environment/agentEnvironment.ts';
import { runCommand } from './runCommand.ts';
import { type SetupCommand, installCommand, installLine, npmLine, signInCommand } from './setupCommand.ts';
import { type SetupEnd, setupResult } from './setupWords.ts';
import { type SignInCode, createSignInReader } from './signInReader.ts';

export interface SetupQuestion {
  kind: SetupKind;
  engine: EngineId;
  label: string;
  /** What runs after a yes, as a person would type it. */
  command: string;
}

interface SetupParts {
  environment: Pick<AgentEnvironment, 'get'>;
  /** Signs in to the account that is in use, or is being added. */
  account: (engine: string, env: NodeJS.ProcessEnv) => Promise<NodeJS.ProcessEnv>;
  /** For `VANTORA_<ENGINE>_INSTALLER`. */
  env: NodeJS.ProcessEnv;
  tellSlow: (step: string, slow: boolean) => void;
  tellConfirmed: (step: string) => void;
}

/**
 * `child` is absent until a process has started, so its presence also shows that the person has
 * said yes.
 */
interface Running {
  step: string;
  kind: SetupKind;
  engine: EngineId;
  stop: AbortController;
  reader: ReturnType<typeof createSignInReader>;
  child?: Child;
  result: Promise<SetupResult>;
}

const minute = 60_000;
const installLimits = { totalMs: 40 * minute, silentMs: 15 * minute };
/**
 * No silentMs here: a sign-in may print nothing while it waits for the person.
 */
const signInLimits = { totalMs: 15 * minute };
/** After which the person is told that it is the connection. */
const slowMs = 90_000;
const neededBytes = 1e9;

/** Installs an agent's program, or signs the person in to it: one at a time, and never without their yes. */
export function createAgentSetup({ account, env, environment, tellConfirmed, tellSlow }: SetupParts) {
  let running: Running | undefined;

  async function carryOut(
    { engine, kind, reader, step, stop: { signal } }: Omit<Running, 'result'>,
    confirm: (question: SetupQuestion) => Promise<boolean>,
    onStart: (child: Child) => void,
  ): Promise<SetupResult> {
    const { label, signInCommand: signInLine } = engineFacts[engine];
    const agentEnv = await account(engine, await environment.get());
    // For the engine `claude` this reads VANTORA_CLAUDE_INSTALLER, from the env given to
    // createAgentSetup and not from the agent's own environment.
    const given = env[`VANTORA_${engine.toUpperCase()}_INSTALLER`];
    const command = kind === 'install' ? installCommand(engine, { given }) : signInCommand(engine, agentEnv);
    // The text that the person is shown; what runs is `command`.
    const line = (kind === 'install' ? (given ?? installLine(engine)) : signInLine) ?? '';
    // A cancel can arrive while the question is open, so the signal is looked at again after a
    // yes. Nothing has been tracked or started up to here.
    if (!(await confirm({ kind, engine, label, command: line })) || signal.aborted)
      return { ok: false, cancelled: true };
    tellConfirmed(step);
    track('desktop_agent_setup_started', { agent: engine, step: kind });
    const startedAt = Date.now();
    const slow = setTimeout(() => kind === 'install' && tellSlow(step, true), slowMs);
    try {
      const result = await attempt(command);
      // After a cancel the command's own result means nothing, and no end is tracked.
      if (signal.aborted) return { ok: false, cancelled: true };
      // `outcome` is for the tracking alone and is kept out of the answer.
      const { outcome, ...answer } = result;
      const seconds = Math.round((Date.now() - startedAt) / 1000);
      track('desktop_agent_setup_ended', { agent: engine, step: kind, outcome, seconds });
      return answer;
    } finally {
      clearTimeout(slow);
      reader.end();
    }

    // Checks the disk before an installation, runs the command and, on Windows, may try npm as a
    // second way.
    async function attempt(first: SetupCommand) {
      const told = { kind, label, command: line };
      const full = kind === 'install' ? await fullDisk(label) : undefined;
      if (full) return full;
      const end = await start(first);
      const result = setupResult(end, told);
      const { install } = engineFacts[engine] as { install?: { npm: string } };
      // PowerShell may be shut off, where npm is not.
      const viaNpm = process.platform === 'win32' && kind === 'install' && install && (end.startCode || end.stopped);
      // npm is tried when an installation on Windows has a known package and the first command has
      // a startCode or was stopped. An installer that ran and merely exited with an error keeps
      // its result.
      if (result.ok || !viaNpm || signal.aborted) return result;
      const second = await start({ program: 'npm', args: ['install', '-g', install.npm] });
      // If npm fails too, the first result stays, with the npm line as the command to type by
      // hand.
      return second.code === 0 ? setupResult(second, told) : { ...result, command: npmLine(install) };
    }

    // Passes onStart each time, so after the second way `running.child` is the npm process.
    function start(program: SetupCommand): Promise<SetupEnd> {
      return runCommand(program, {
        env: agentEnv,
        limits: kind === 'install' ? installLimits : signInLimits,
        signal,
        onLine: kind === 'sign-in' ? reader.line : undefined,
        onStart,
      });
    }
  }

  // Waits until the step has settled, by which time `running` no longer holds it. Its failure is
  // swallowed here because the caller of `run` receives it.
  async function cancel(): Promise<void> {
    const now = running;
    now?.stop.abort();
    await now?.result.catch(() => {});
  }

  return {
    running: (): string | null => running?.step ?? null,
    /** Ends a sign-in that another step takes the place of; an installation is never cut off by a press elsewhere. */
    async run(step: string, confirm: (question: SetupQuestion) => Promise<boolean>): Promise<SetupResult> {
      const asked = readSetupStep(step);
      if (!asked || !isEngine(asked.engine)) throw new Refusal('Vantora does not know this agent. Choose another one.');
      if (running?.step === step) {
        // A page that was loaded anew finds its step again.
        if (running.child) tellConfirmed(step);
        return running.result;
      }
      // The same step has already returned above, so this is about a different one.
      if (running?.kind === 'install') {
        throw new Refusal(
          `${engineFacts[running.engine].label} is being set up. Wait until that is done, or cancel it.`,
        );
      }
      await cancel();
      const mine: Omit<Running, 'result'> = {
        step,
        kind: asked.kind,
        engine: asked.engine,
        stop: new AbortController(),
        reader: createSignInReader(),
      };
      // Object.assign returns `mine` itself, so both names are one object. carryOut awaits before
      // it can start a process, so `now` and `running` are set by the time the callback stores the
      // child.
      const now: Running = Object.assign(mine, {
        result: carryOut(mine, confirm, (child) => (now.child = child)).finally(() => {
          // carryOut ends the reader once it has reached its try block; a no, or an earlier
          // failure, leaves that to this line. After a full run `end` is therefore called twice.
          mine.reader.end();
          // A later step may have taken the place already and must not be wiped.
          if (running === now) running = undefined;
        }),
      });
      running = now;
      return now.result.catch((failure: unknown) => {
        // Whatever fails after a stop counts as the cancel. Otherwise the failure is passed on,
        // and noted unless it is a Refusal.
        if (now.stop.signal.aborted) return { ok: false, cancelled: true };
        if (!(failure instanceof Refusal)) noteError(failure, 'agentSetup');
        throw failure;
      });
    },
    join: async (step: string): Promise<SetupResult> =>
      running?.step === step ? running.result : { ok: false, cancelled: true },
    cancel,
    signInCode: async (): Promise<SignInCode | null> => (await running?.reader.code) ?? null,
    signInLink: async (): Promise<string | null> => (await running?.reader.link) ?? null,
    paste(text: string): 'taken' | 'earlier' | 'none' {
      const code = text.trim();
      // Covers no sign-in, a process that has not started or has closed its input, and blank text.
      if (running?.kind !== 'sign-in' || !running.child?.stdin.writable || !code) return 'none';
      if (running.reader.isEarlier(code)) return 'earlier';
      // Line breaks inside the code are dropped so that it arrives as one line: `ab`, a break and
      // `cd` are sent as `abcd`.
      running.child.stdin.write(`${code.replaceAll(/[\r\n]/g, '')}\n`);
      return 'taken';
    },
  };
}

async function fullDisk(label: string): Promise<(SetupResult & { outcome: string }) | undefined> {
  const place = homedir();
  // When the room cannot be measured, the installation goes ahead.
  const room = await statfs(place).catch(() => undefined);
  // Blocks open to ordinary users times their size: 100,000 blocks of 4096 bytes are 409.6 million
  // bytes, below neededBytes, and the message says 409 MB.
  const free = room && room.bavail * room.bsize;
  if (free === undefined || free >= neededBytes) return undefined;
  // On Windows the first two characters are the drive, such as `C:`.
  const where = process.platform === 'win32' ? place.slice(0, 2) : place;
  const message = `There isn't room to install ${label} on ${where}. It needs about 1 GB and only ${Math.floor(free / 1e6)} MB is free there. Free up some space, then try again.`;
  return { ok: false, outcome: 'disk-full', noRoom: true, message };
}
