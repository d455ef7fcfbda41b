import { createSlots } from '@vantora/studio-contracts/slots.ts';
import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { findProgram } from '@vantora/system/process/findProgram.ts';

import type { CustomEngine } from '../customEngine.ts';
import { type EngineId, engineFacts } from '../engineFacts.data.ts';
import { factsOf, isEngine, programOf } from '../engines.ts';
import type { AgentEnvironment } from '../environment/agentEnvironment.ts';
import type { EngineTerms } from '../setup/engineTerms.ts';
import { installLine } from '../setup/setupCommand.ts';
import { skillsFolderOf } from '../skills/personSkills.ts';
import { type EngineCheck, createEngineChecks } from './checkEngine.ts';
import { claudeApiPlan } from './signInChecks.ts';

interface ListParts {
  environment: AgentEnvironment;
  ownEngines: () => Promise<CustomEngine[]>;
  terms?: EngineTerms;
  isRefused?: (program: string) => Promise<boolean>;
  /** Whether the app's own agent is offered. */
  hasOwnAgent?: () => boolean;
  /** Whether it comes first for this account, where no other was chosen. */
  ownAgentLeads?: () => boolean;
}

/** Each starts programs, at a time when the app itself has just begun. */
const checksAtOnce = 4;

const outside = (Object.keys(engineFacts) as EngineId[]).filter((id) => !factsOf(id)!.bundled);

function stateOf(engine: EngineId, { installed, signedIn, stalled, startError }: EngineCheck): EngineRow['state'] {
  if (!installed) return 'not-installed';
  if (startError || stalled) return 'could-not-check';
  if (signedIn === false) return 'signed-out';
  // Some agents have no command that tells; the next run will.
  return signedIn || !factsOf(engine)?.statusCommand ? 'ready' : 'could-not-check';
}

/** What the pages may know of an agent: they decide on these, never on its name. */
function factsForPages(engine: EngineId): Partial<EngineRow> {
  const { docs, whyFullAccessOnWindows, ...facts } = factsOf(engine)!;
  const { compacts, drivesComputer, leavesOwnSkills, loadsNoSkills } = facts;
  const { signInCommand, signsInByBrowser, takesSignInCode } = facts;
  return {
    ...{ compacts, drivesComputer, leavesOwnSkills, loadsNoSkills },
    ...{ signInCommand, signsInByBrowser, takesSignInCode },
    docsUrl: docs,
    installCommand: installLine(engine),
    whyFullAccess: process.platform === 'win32' ? whyFullAccessOnWindows : undefined,
  };
}

/** The coding agents on this computer. Each is checked once, and again when something may have changed. */
export function createEngineList(parts: ListParts) {
  const { environment, hasOwnAgent, isRefused, ownAgentLeads = () => false, ownEngines, terms } = parts;
  const check = createEngineChecks(isRefused);
  const signedOut = new Set<string>();
  /** The newest check of each: an older one that ends later tells nobody. */
  const checks = new Map<EngineId, Promise<EngineRow>>();
  /** Checks that have not begun; whoever asks for one meanwhile gets that. */
  const ahead = new Set<EngineId>();
  const inSlot = createSlots(checksAtOnce);

  /** In the environment of its runs: another account, or a key, may make the difference. */
  async function checkInTerms(
    engine: EngineId,
    env: NodeJS.ProcessEnv,
    send: boolean,
  ): Promise<EngineCheck & Partial<EngineRow>> {
    if (!terms) return check(engine, env, { send });
    try {
      const own = await terms.accounts.apply(engine, env);
      const keyless = await terms.billing.planQuestion(engine, own);
      const { plan, signedIn = null } = keyless ? await check(engine, keyless, { send }) : {};
      if (signedIn !== null) terms.billing.notePlan(engine, signedIn && plan !== claudeApiPlan);
      const answer = await check(engine, await terms.billing.apply(engine, own), { send });
      // An agent that cannot say who is signed in just now has not signed out a plan that it has told of.
      const holds = keyless && answer.signedIn === null && !answer.startError && terms.billing.hasPlan(engine);
      return holds ? { ...answer, signedIn: true } : answer;
    } catch (failure) {
      if (!(failure instanceof Refusal)) throw failure;
      return { installed: true, signedIn: null, billingProblem: failure.message };
    }
  }

  async function checkOne(id: EngineId, send: boolean): Promise<EngineRow> {
    const env = await environment.get();
    const [answer, ownTerms] = await Promise.all([checkInTerms(id, env, send), terms?.row(id)]);
    const { byEnv: _byEnv, signedIn, stalled: _stalled, ...facts } = answer;
    const key = factsOf(id)?.billing?.key;
    const keyToSave = signedIn === false && key && (await environment.keysInShell()).includes(key);
    return {
      ...{ id, label: engineFacts[id].label, state: stateOf(id, answer), selected: false, ...facts },
      runnable: answer.installed && !answer.startError,
      loadsSkills: skillsFolderOf(id, env) !== undefined,
      ...(keyToSave && { keyToSave: true }),
      ...factsForPages(id),
      ...ownTerms,
    };
  }

  /** `send`: a request waits for it, so it waits for no other agent's check. */
  function checkAgain(id: EngineId, send = false): Promise<EngineRow> {
    if (ahead.has(id)) return checks.get(id)!;
    ahead.add(id);
    const begin = () => {
      ahead.delete(id);
      return checkOne(id, send);
    };
    const checking = Promise.allSettled([checks.get(id)]).then(() => (send ? begin() : inSlot(begin)));
    checks.set(id, checking);
    return checking;
  }

  async function rowOf(id: EngineId): Promise<EngineRow> {
    const checking = checks.get(id) ?? checkAgain(id);
    const row = await checking;
    if (checks.get(id) !== checking) return rowOf(id);
    return signedOut.has(id) && row.installed ? { ...row, state: 'signed-out', lastRunSignedOut: true } : row;
  }

  async function otherRows(): Promise<EngineRow[]> {
    const [env, own] = await Promise.all([environment.get(), ownEngines()]);
    const row = (id: string, label: string, installed: boolean) =>
      ({
        id,
        label,
        state: installed ? 'ready' : 'not-installed',
        installed,
        runnable: installed,
        selected: false,
      }) as const;
    return [
      ...(hasOwnAgent?.()
        ? [
            {
              ...row('quor', engineFacts.quor.label, true),
              plan: 'Your Vantora plan',
              bundled: true as const,
            },
          ]
        : []),
      ...own.map(({ command, id, label }) => ({
        ...row(id, label, findProgram(command, env) !== undefined),
        // Its run says what is missing.
        runnable: true,
        custom: true as const,
      })),
    ];
  }

  const rows = async (): Promise<EngineRow[]> =>
    (await Promise.all([Promise.all(outside.map(rowOf)), otherRows()])).flat();

  return {
    rows,
    /** The agents whose programs are plainly there. None has been asked yet, and the person's shell may know of more. */
    inSight(): EngineRow[] {
      const env = environment.now();
      return outside
        .filter((id) => findProgram(programOf(id, env), env))
        .map((id) => ({
          ...{ id, label: engineFacts[id].label, state: 'checking', selected: false },
          ...{ installed: true, runnable: true },
        }));
    },
    /** One agent's row, without waiting for the others. */
    row: async (id: string) =>
      isEngine(id) && outside.includes(id) ? rowOf(id) : (await otherRows()).find((row) => row.id === id),
    /** The agent of a request. One that was not ready is looked at once more: the person may have seen to it. */
    async pick(asked?: string, usual: readonly (string | undefined)[] = []): Promise<string> {
      const liked = asked ?? usual.find(Boolean);
      const wanted = outside.find((id) => id === liked);
      if (wanted && (await rowOf(wanted)).state !== 'ready') {
        const { state } = await checkAgain(wanted, true);
        if (state === 'ready' && factsOf(wanted)?.statusCommand) signedOut.delete(wanted);
      }
      const row = wanted && (await rowOf(wanted));
      if (row && (asked || row.state === 'ready')) return pickEngine([row], wanted);
      const unsure = (await rows()).filter(({ state, startError }) => state === 'could-not-check' && !startError);
      if (!asked) await Promise.all(unsure.map(async ({ id }) => id !== wanted && checkAgain(id as EngineId, true)));
      const all = await rows();
      const own = ownAgentLeads() ? all.filter(({ bundled }) => bundled) : [];
      return pickEngine(all, asked, [...usual, ...own.map(({ id }) => id)]);
    },
    /** Checks one agent anew; or all, with the shell read again, since an installer may have changed the Path. */
    async recheck(engine?: EngineId): Promise<EngineRow[]> {
      if (!engine) void environment.readAgain();
      for (const id of engine ? [engine] : outside) {
        signedOut.delete(id);
        void checkAgain(id).catch(() => {});
      }
      return rows();
    },
    /** A run has shown better than any check who is signed in, and whether the program is still there. */
    noteRun(engine: string, failureKind?: string) {
      if (failureKind === 'signed-out') signedOut.add(engine);
      else signedOut.delete(engine);
      const id = outside.find((known) => known === engine);
      const hasChanged = ['signed-out', 'key-refused', 'not-installed', 'too-old', 'below-floor'].includes(
        failureKind ?? '',
      );
      if (id && hasChanged) void checkAgain(id, true).catch(() => {});
    },
  };
}

/**
 * The asked agent, else the first of `usual` that is ready, else any that is, else the one that needs least to become
 * so. The app's own costs money: nobody gets it unasked but its makers.
 */
export function pickEngine(
  rows: readonly EngineRow[],
  asked?: string,
  usual: readonly (string | undefined)[] = [],
): string {
  const able = rows.filter(({ runnable }) => runnable);
  const liked = usual.flatMap((id) => able.filter((row) => row.id === id));
  const others = able.filter((row) => !row.bundled);
  const states: EngineRow['state'][] = ['ready', 'could-not-check', 'signed-out'];
  const found = asked
    ? able.find(({ id }) => id === asked)
    : states.map((state) => [...liked, ...others].find((row) => row.state === state)).find(Boolean);
  if (found?.billingProblem) throw new Refusal(found.billingProblem);
  if (found) return found.id;
  if (!asked) throw new Refusal('No agent is set up yet, so nothing ran. Set one up first.');
  if (asked === 'quor' && !rows.some(({ id }) => id === asked))
    throw new Refusal("The Vantora agent isn't available on this account yet.");
  throw new Refusal('That agent is not set up here, so nothing ran. Choose one, then send again.');
}

export type EngineList = ReturnType<typeof createEngineList>;
