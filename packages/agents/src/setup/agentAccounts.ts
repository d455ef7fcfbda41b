import type { EngineAccount } from '@vantora/studio-contracts/agents/engineList.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { readKept, writeKept } from '@vantora/system/files/keptRecord.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { track } from '@vantora/system/reports/track.ts';
import { randomUUID } from 'node:crypto';
import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';

import { askProgram } from '../checks/askProgram.ts';
import { factsOf, programOf } from '../engines.ts';
import { parseObject, textOf } from '../parsers/parser.ts';

interface Accounts {
  accounts: { id: string; name: string }[];
  inUse: string;
}

/** The sign-in that was there before any was added; it lies where the agent itself keeps it. */
const firstId = 'first';

/** Several sign-ins of one agent, each in a folder that the agent takes for its own. */
export function createAgentAccounts({ folder }: { folder: string }) {
  const file = join(folder, 'accounts.json');
  /** Being added: the next sign-in goes there, and no later one. The page that began it may be gone by then. */
  const adding = new Map<string, { id: string; isTaken: boolean }>();
  const read = async () => (await readKept(file, {})) as Record<string, Accounts | undefined>;
  const homeOf = (engine: string, id: string) => join(folder, 'accounts', engine, id);

  async function envOf(engine: string, env: NodeJS.ProcessEnv, id: string | undefined): Promise<NodeJS.ProcessEnv> {
    const home = factsOf(engine)?.home;
    return home && id && id !== firstId ? { ...env, [home]: homeOf(engine, id) } : env;
  }

  function checked(engine: string): string {
    if (!factsOf(engine)?.home) throw new Refusal('This agent can have one account only.');
    return engine;
  }

  return {
    apply: async (engine: string, env: NodeJS.ProcessEnv): Promise<NodeJS.ProcessEnv> =>
      envOf(engine, env, (await read())[engine]?.inUse),
    /** The sign-in may be for an account that is being added; until that is done, nothing else works with it. */
    async applyForSignIn(engine: string, env: NodeJS.ProcessEnv): Promise<NodeJS.ProcessEnv> {
      const added = adding.get(engine);
      if (!added || added.isTaken) return envOf(engine, env, (await read())[engine]?.inUse);
      added.isTaken = true;
      return envOf(engine, env, added.id);
    },
    async list(engine: string): Promise<EngineAccount[]> {
      const { accounts = [], inUse } = (await read())[engine] ?? {};
      return accounts.map(({ id, name }) => ({ id, label: name, ...(id === inUse && { current: true }) }));
    },
    async begin(engine: string): Promise<void> {
      // One that was begun before may still be signing in.
      const { id } = adding.get(engine) ?? { id: randomUUID().slice(0, 8) };
      await mkdir(homeOf(checked(engine), id), { recursive: true, mode: 0o700 });
      adding.set(engine, { id, isTaken: false });
    },
    async finish(engine: string, added: boolean, env: NodeJS.ProcessEnv): Promise<void> {
      const { id } = adding.get(engine) ?? {};
      if (!id) return;
      adding.delete(engine);
      if (!added) return rm(homeOf(engine, id), { recursive: true, force: true });
      await withFileLock(file, async () => {
        const all = await read();
        const before = all[engine]?.accounts ?? [{ id: firstId, name: (await loginName(engine, env)) ?? 'Account 1' }];
        const name = (await loginName(engine, await envOf(engine, env, id))) ?? `Account ${before.length + 1}`;
        await writeKept(file, { ...all, [engine]: { accounts: [...before, { id, name }], inUse: id } });
      });
      track('desktop_agent_account_added', { engine });
    },
    async switchTo(engine: string, id: string): Promise<void> {
      await withFileLock(file, async () => {
        const all = await read();
        const own = all[engine];
        if (!own?.accounts.some((account) => account.id === id)) {
          throw new Refusal('This account is no longer here. Choose another one.');
        }
        await writeKept(file, { ...all, [engine]: { ...own, inUse: id } });
      });
      track('desktop_agent_account_switched', { engine });
    },
  };
}

/** The address that somebody is signed in with, where the agent tells it. */
async function loginName(engine: string, env: NodeJS.ProcessEnv): Promise<string | undefined> {
  if (engine !== 'claude') return undefined;
  const { stdout } = await askProgram(programOf(engine, env), ['auth', 'status'], env);
  return textOf(parseObject(stdout)?.email).trim() || undefined;
}
