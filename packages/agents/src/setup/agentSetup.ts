/*
 * Takes one setup step of an agent, an installation or a sign-in, from the question to a tracked
 * result. `run` checks the step, ends a sign-in still under way and hands over to `carryOut`,
 * which asks, starts the command and turns its end into a `SetupResult`. The step under way sits
 * in `running`, through which the other methods reach its reader, child process and abort signal.
 * `retry` leaves a mark in `retried`, which the loop in `attempt` picks up once the child has
 * ended.
 */
import type { SetupResult } from '@vantora/studio-contracts/agents/engineList.ts';
import { type SetupKind, readSetupStep } from '@vantora/studio-contracts/agents/setupStep.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Child } from '@vantora/system/process/startChild.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';

import { factsOf, isEngine } from '../engines.ts';
import { type EngineId, engineFacts } from '../engineFacts.data.ts';
import type { AgentEnvironment } from '../environment/agentEnvironment.ts';
import { finishInstall } from './finishInstall.ts';
import { freeForInstalls, isTooLittle, noRoom } from './installRoom.ts';
import { runCommand } from './runCommand.ts';
import { type SetupCommand, installCommand, installLine, signInCommand } from './setupCommand.ts';
import { type SetupEnd, type StepResult, setupResult } from './setupWords.ts';
import { signInLines } from './signInLines.ts';
import { type SignInCode, createSignInReader } from './signInReader.ts';

export interface SetupQuestion {
  kind: SetupKind;
  engine: EngineId;
  label: string;
  /** What runs after a yes, as a person would type it. */
  command: string;
}

interface SetupParts {
  environment: Pick<AgentEnvironment, 'get' | 'isSlow'>;
  /** Signs in to the account that is in use, or is being added. */
  account: (engine: string, env: NodeJS.ProcessEnv) => Promise<NodeJS.ProcessEnv>;
  /** For `VANTORA_<ENGINE>_INSTALLER`. */
  env: NodeJS.ProcessEnv;
  /** Keeps a program from ever being run. */
  refuse?: (program: string) => Promise<void>;
  /** The version that is installed before the step. */
  versionOf?: (engine: EngineId) => Promise<string | undefined>;
  tellSlow: (step: string, slow: boolean) => void;
  tellConfirmed: (step: string) => void;
}

/**
 * `child` stays empty until a program has started, so its presence also shows that the person has
 * said yes. A further start of the same step replaces it.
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
/**
 * Only an installation is also ended for silence, after 900,000 ms without a word; a sign-in may
 * be quiet while the person is in the browser.
 */
const installLimits = { totalMs: 40 * minute, silentMs: 15 * minute };
const signInLimits = { totalMs: 15 * minute };
/** After which the person is told that it is the connection. */
const slowMs = 90_000;

/** Installs an agent's program, or signs the person in to it: one at a time, and never without their yes. */
export function createAgentSetup(parts: SetupParts) {
  const { account, env, environment, refuse, tellConfirmed, tellSlow, versionOf } = parts;
  let running: Running | undefined;
  const retried = new Set<string>();

  async function carryOut(
    { engine, kind, reader, step, stop: { signal } }: Omit<Running, 'result'>,
    confirm: (question: SetupQuestion) => Promise<boolean>,
    onStart: (child: Child) => void,
  ): Promise<SetupResult> {
    const { label, signInCommand: signInLine } = engineFacts[engine];
    const agentEnv = await account(engine, await environment.get());
    // For `codex` this reads `VANTORA_CODEX_INSTALLER`. The same value goes into the command and
    // into the line shown, so the yes is about what will run.
    const given = env[`VANTORA_${engine.toUpperCase()}_INSTALLER`];
    const command = kind === 'install' ? installCommand(engine, { given }) : signInCommand(engine, agentEnv);
    const line = (kind === 'install' ? (given ?? installLine(engine)) : signInLine) ?? '';
    const about = { agent: engine, step: kind };
    // The signal is looked at after the answer, because a cancel may come while the question is
    // open; a late yes then starts nothing.
    if (!(await confirm({ kind, engine, label, command: line })) || signal.aborted) {
      track('desktop_agent_setup_ended', { ...about, outcome: 'declined', seconds: 0 });
      return { ok: false, cancelled: true };
    }
    tellConfirmed(step);
    track('desktop_agent_setup_started', about);
    const startedAt = Date.now();
    // Not awaited here, so the command need not wait for it. The catch is attached at once: a
    // failed look only leaves the version unknown in the report.
    const before = versionOf?.(engine).catch(() => undefined);
    const slow = setTimeout(() => kind === 'install' && tellSlow(step, true), slowMs);
    // `lines` and `spawnCode` are those of the latest start, while `attempts` counts them all,
    // including any that `finishInstall` makes through `start`.
    let lines: readonly string[] = [];
    let attempts = 0;
    let spawnCode: string | undefined;

    async function start(program: SetupCommand): Promise<SetupEnd> {
      const limits = kind === 'install' ? installLimits : signInLimits;
      attempts += 1;
      const end = await runCommand(program, { env: agentEnv, limits, signal, onLine: reader.line, onStart });
      ({ lines } = end);
      spawnCode = end.startCode;
      return end;
    }

    async function attempt(): Promise<StepResult> {
      const free = kind === 'install' ? await freeForInstalls() : undefined;
      if (isTooLittle(free)) {
        const full = noRoom(label, free);
        return { ...full, facts: { ...full.facts, refused: 'no-room' } };
      }
      // `retried.delete` both tests and uses up the mark, so one retry gives one new start. It
      // comes before the abort test, so a cancelled step leaves no mark behind for its next run.
      let end = await start(command);
      // Codex waits for the browser on a port of its own, so a second try is a new start of the same step.
      while (retried.delete(step) && !signal.aborted) end = await start(command);
      const first = setupResult(end, { kind, label, command: line });
      if (kind !== 'install' || signal.aborted) return first;
      // Measured anew, since the installation itself may have used up the room that was free
      // before.
      if (first.outcome === 'disk-full') return noRoom(label, await freeForInstalls());
      return finishInstall(engine, first, { env: agentEnv, given: env.VANTORA_NPM_INSTALLER, start, refuse });
    }

    try {
      // `facts` and `outcome` are split off for the report; the caller gets only the rest of the
      // answer.
      const { facts, outcome, ...answer } = await attempt();
      const isCancelled = signal.aborted || answer.cancelled;
      const seconds = Math.round((Date.now() - startedAt) / 1000);
      const how = answer.ok ? 'ok' : isCancelled ? 'cancelled' : outcome === 'timed-out' ? outcome : 'failed';
      const proxied = Boolean(agentEnv.HTTPS_PROXY || agentEnv.https_proxy);
      const trail = {
        ...about,
        seconds,
        attempts,
        proxied,
        spawn_code: spawnCode,
        cause: outcome,
        ...(kind === 'sign-in' ? reader.trail() : { route: 'script' }),
        ...facts,
      };
      // `outcome` follows the spread so that nothing in `trail` can replace it. `cli_before` keeps
      // the first two numbers: 2.1.37 becomes 2.1, and text that does not start with a version
      // gives nothing.
      track('desktop_agent_setup_ended', {
        ...trail,
        outcome: how,
        path_slow: await environment.isSlow(),
        cli_before: /^\d+\.\d+/.exec((await before) ?? '')?.[0],
      });
      // A sign-in that ran out of time is tracked but not noted as an error; an installation that
      // did is both.
      if (how === 'failed' || (how === 'timed-out' && kind === 'install')) {
        noteError(new Error('Agent setup failed'), 'agentSetup', {
          ...trail,
          lines: kind === 'install' ? lines.slice(-10).join('\n') : signInLines(lines),
        });
      }
      return isCancelled ? { ok: false, cancelled: true } : answer;
    } finally {
      clearTimeout(slow);
      reader.end();
    }
  }

  // Waits until the step has wound down. `result` settles only after its `finally` has cleared
  // `running`, so a new step can take the place afterwards. A failure is swallowed here because
  // the caller of `run` receives it.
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
      if (!asked || !isEngine(asked.engine) || factsOf(asked.engine)?.bundled)
        throw new Refusal('Vantora does not know this agent. Choose another one.');
      // Joins the step under way without a second question.
      if (running?.step === step) {
        // A page that was loaded anew finds its step again.
        if (running.child) tellConfirmed(step);
        return running.result;
      }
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
      // `Object.assign` returns `mine` itself, so `now` and `mine` are one object. The callback
      // may use `now` because `carryOut` awaits the environment before it can start a child.
      const now: Running = Object.assign(mine, {
        result: carryOut(mine, confirm, (child) => (now.child = child)).finally(() => {
          // Also covers a declined question and a failure before the `try` in `carryOut`, where
          // its own `finally` is not reached.
          mine.reader.end();
          if (running === now) running = undefined;
        }),
      });
      running = now;
      // A failure after a cancel counts as the cancel. A `Refusal` is meant for the person and is
      // passed on without being noted as an error.
      return now.result.catch((failure: unknown) => {
        if (now.stop.signal.aborted) return { ok: false, cancelled: true };
        if (!(failure instanceof Refusal)) noteError(failure, 'agentSetup');
        throw failure;
      });
    },
    // Only waits and never starts a step; one that has already ended answers as cancelled.
    join: async (step: string): Promise<SetupResult> =>
      running?.step === step ? running.result : { ok: false, cancelled: true },
    cancel,
    /** Begins a sign-in anew that got stuck in the browser. */
    async retry(step: string): Promise<void> {
      if (running?.step !== step || !running.child) return;
      // The mark has to be set before the child ends, or `attempt` would take that end as the
      // final one.
      retried.add(step);
      running.reader.begin();
      await running.child.end();
    },
    signInCode: async (): Promise<SignInCode | null> => (await running?.reader.code()) ?? null,
    signInLink: async (): Promise<string | null> => (await running?.reader.link()) ?? null,
    noteOpened: (isOpen: boolean) => running?.reader.noteOpened(isOpen),
    paste(text: string): 'taken' | 'earlier' | 'none' {
      const code = text.trim();
      if (running?.kind !== 'sign-in' || !running.child?.stdin.writable || !code) return 'none';
      if (running.reader.isEarlier(code)) return 'earlier';
      running.reader.notePaste(code);
      // Breaks inside the code go too, so that it arrives as one line: "ab", a break and "cd" are
      // sent as "abcd" and a single newline.
      running.child.stdin.write(`${code.replaceAll(/[\r\n]/g, '')}\n`);
      return 'taken';
    },
  };
}
