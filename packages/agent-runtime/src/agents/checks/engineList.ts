import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { findProgram } from '@vantora/system/process/findProgram.ts';

import type { CustomEngine } from '../customEngine.ts';
import { type EngineId, engineFacts } from '../engineFacts.data.ts';
import { factsOf } from '../engines.ts';
import type { AgentEnvironment } from '../environment/agentEnvironment.ts';
import { installLine } from '../setup/setupCommand.ts';
import type { EngineTerms } from '../setup/engineTerms.ts';
import { type EngineCheck, createEngineChecks } from './checkEngine.ts';

/** Each starts programs, at a time when the app itself has just begun. */
const CHECKS_AT_ONCE = 4;

const engines = Object.keys(engineFacts) as EngineId[];

function stateOf(engine: EngineId, { installed, signedIn, startError }: EngineCheck): EngineRow['state'] {
  if (!installed) return 'not-installed';
  if (startError) return 'could-not-check';
  if (signedIn === false) return 'signed-out';
  // Of some agents only a run can tell; it will.
  return signedIn || !factsOf(engine)?.statusCommand ? 'ready' : 'could-not-check';
}

/** What the pages need to offer an installation and a sign-in. */
function setupFacts(engine: EngineId): Partial<EngineRow> {
  const { docs, signInCommand, signsInByBrowser, takesSignInCode } = factsOf(engine)!;
  const installCommand = installLine(engine);
  return {
    docsUrl: docs,
    signInCommand,
    ...(installCommand && { installCommand }),
    ...(signsInByBrowser && { signsInByBrowser }),
    ...(takesSignInCode && { takesSignInCode }),
  };
}

/** The coding agents on this computer. Checked once, and again when something may have changed. */
export function createEngineList(
  environment: AgentEnvironment,
  ownEngines: () => Promise<CustomEngine[]>,
  terms?: EngineTerms,
) {
  const check = createEngineChecks();
  const signedOut = new Set<string>();
  let checking: Promise<EngineRow[]> | undefined;

  /** In the environment of its runs: another account, or a key, may make the difference. */
  async function checkInTerms(engine: EngineId, env: NodeJS.ProcessEnv): Promise<EngineCheck> {
    if (!terms) return check(engine, env);
    try {
      const own = await terms.accounts.apply(engine, env);
      const keyless = await terms.billing.planQuestion(engine, own);
      if (keyless) terms.billing.notePlan(engine, (await check(engine, keyless)).signedIn === true);
      return await check(engine, await terms.billing.apply(engine, own));
    } catch (failure) {
      if (!(failure instanceof Refusal)) throw failure;
      return { installed: true, signedIn: null, startError: failure.message };
    }
  }

  async function checkOne(id: EngineId, env: NodeJS.ProcessEnv): Promise<EngineRow> {
    const [answer, ownTerms] = await Promise.all([checkInTerms(id, env), terms?.row(id)]);
    const { installed, startError, version } = answer;
    return {
      id,
      label: engineFacts[id].label,
      state: stateOf(id, answer),
      installed,
      runnable: installed && !startError,
      selected: false,
      ...(version && { version }),
      ...(startError && { startError }),
      ...setupFacts(id),
      ...ownTerms,
    };
  }

  async function checkAll(): Promise<EngineRow[]> {
    const env = await environment.get();
    const rows: EngineRow[] = [];
    const left = [...engines.entries()];
    async function work() {
      for (let next = left.shift(); next; next = left.shift()) rows[next[0]] = await checkOne(next[1], env);
    }
    await Promise.all(Array.from({ length: CHECKS_AT_ONCE }, work));
    return rows;
  }

  async function ownRows(): Promise<EngineRow[]> {
    const [env, own] = await Promise.all([environment.get(), ownEngines()]);
    return own.map(({ id, label, command }) => {
      const installed = findProgram(command, env) !== undefined;
      const state = installed ? 'ready' : 'not-installed';
      return { id, label, state, installed, runnable: installed, selected: false, custom: true };
    });
  }

  return {
    async rows(): Promise<EngineRow[]> {
      const rows = (await Promise.all([(checking ??= checkAll()), ownRows()])).flat();
      return rows.map((row) =>
        signedOut.has(row.id) && row.installed ? { ...row, state: 'signed-out', lastRunSignedOut: true } : row,
      );
    },
    /** Also reads the person's shell again: an installer may have changed the Path. */
    recheck(): Promise<EngineRow[]> {
      signedOut.clear();
      // Whoever asks from now on waits for the new answer.
      checking = environment.readAgain().then(checkAll);
      return this.rows();
    },
    /** A run has shown better than any check who is signed in. */
    noteRun(engine: string, isSignedOut: boolean) {
      if (isSignedOut) signedOut.add(engine);
      else signedOut.delete(engine);
    },
  };
}

/**
 * The agent of a request: the asked one, else the first of `usual` that is ready, else any that is, else the one that
 * needs least to become so.
 */
export function pickEngine(
  rows: readonly EngineRow[],
  asked?: string,
  usual: readonly (string | undefined)[] = [],
): string {
  const able = rows.filter(({ runnable }) => runnable);
  if (asked) {
    const found = able.find(({ id }) => id === asked);
    if (!found) throw new Refusal('That agent is not set up here, so nothing ran. Choose one, then send again.');
    return found.id;
  }
  const liked = usual.flatMap((id) => able.filter((row) => row.id === id));
  const states: EngineRow['state'][] = ['ready', 'could-not-check', 'signed-out'];
  const found = states.map((state) => [...liked, ...able].find((row) => row.state === state)).find(Boolean);
  if (!found) throw new Refusal('No agent is set up yet, so nothing ran. Set one up first.');
  return found.id;
}

export type EngineList = ReturnType<typeof createEngineList>;
