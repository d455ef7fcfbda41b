import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { readKept, writeKept } from '@vantora/system/files/keptRecord.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import type { Sealer } from '@vantora/system/secrets/sealer.ts';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';

import type { BillingChoice, BillingFacts } from '../engineFacts.data.ts';
import { factsOf } from '../engines.ts';
import { codexSettings } from '../environment/agentHomes.ts';

/** Who pays for an agent's work: its own sign-in, a key of the person's terminal, or one that they gave to the app. */
export function createAgentBilling({ folder, sealer }: { folder: string; sealer: Sealer }) {
  const file = join(folder, 'billing.json');
  const keyFile = (engine: string) => join(folder, `${engine}.key`);
  /** Engines with a plan of their maker; then a key in the terminal is not meant for them. */
  const plans = new Set<string>();

  async function choiceOf(engine: string, { choices }: BillingFacts): Promise<BillingChoice> {
    const saved = ((await readKept(file, {})) as Record<string, BillingChoice>)[engine];
    return saved && choices.includes(saved) ? saved : choices[0]!;
  }

  const sealedKey = (engine: string) => unlessMissing(readFile(keyFile(engine)));

  /** Refuses what could not be saved, before the person is asked about it. */
  async function check(engine: string, choice: string, key = ''): Promise<BillingFacts> {
    const billing = factsOf(engine)?.billing;
    if (!billing?.choices.some((one) => one === choice)) throw new Refusal('Unknown billing choice.');
    if (key.trim() && !(await sealer.usesKeychain()))
      throw new Refusal('This computer cannot store a key safely, so it was not saved.');
    if (!key.trim() && choice === 'entered' && !(await sealedKey(engine))) throw new Refusal('Enter an API key first.');
    return billing;
  }

  return {
    notePlan(engine: string, has: boolean) {
      if (has) plans.add(engine);
      else plans.delete(engine);
    },
    /** Whether the person's sign-in has a plan, as far as the last check that could tell knows. */
    hasPlan: (engine: string) => plans.has(engine),
    async state(engine: string) {
      const billing = factsOf(engine)?.billing;
      if (!billing) return undefined;
      const [choice, key] = await Promise.all([choiceOf(engine, billing), sealedKey(engine)]);
      return { choice, choices: billing.choices, hasKey: key !== undefined };
    },
    /** Where a key in the terminal would pay unless there is a plan: the environment in which to ask for one. */
    async planQuestion(engine: string, env: NodeJS.ProcessEnv): Promise<NodeJS.ProcessEnv | undefined> {
      const billing = factsOf(engine)?.billing;
      if (!billing || isElsewhere(env) || (await choiceOf(engine, billing)) !== 'auto') return undefined;
      const bare = withoutKeys(engine, billing, env);
      return Object.keys(bare).length < Object.keys(env).length ? bare : undefined;
    },
    /** The environment as the agent may see it. */
    async apply(engine: string, env: NodeJS.ProcessEnv): Promise<NodeJS.ProcessEnv> {
      const billing = factsOf(engine)?.billing;
      if (!billing) return env;
      const choice = await choiceOf(engine, billing);
      if (choice === 'shell' || (choice === 'auto' && (isElsewhere(env) || !plans.has(engine)))) return env;
      const bare = withoutKeys(engine, billing, env);
      if (choice !== 'entered') return bare;
      if (engine === 'codex' && (await codexSettings(env)).forcesChatgpt) {
        throw new Refusal(
          'The entered API key uses OpenAI, but Codex requires ChatGPT sign-in. Change its login policy or choose the CLI sign-in in Settings.',
        );
      }
      const sealed = await sealedKey(engine);
      if (!sealed) throw new Refusal(`Enter an API key for ${factsOf(engine)!.label} in Settings.`);
      const key = await sealer.open(sealed).catch((cause: unknown) => {
        if (cause instanceof Refusal) throw cause;
        const message = `The API key for ${factsOf(engine)!.label} can no longer be read. Enter it again in Settings.`;
        throw new Refusal(message, { cause });
      });
      return { ...bare, [billing.key]: key };
    },
    check,
    /** Answers the choice before. */
    async set(engine: string, choice: string, key = ''): Promise<BillingChoice> {
      const billing = await check(engine, choice, key);
      return withFileLock(file, async () => {
        if (key.trim()) await writeWhole(keyFile(engine), await sealer.seal(key.trim()), { mode: 0o600 });
        const before = await choiceOf(engine, billing);
        await writeKept(file, { ...(await readKept(file, {})), [engine]: choice });
        return before;
      });
    },
  };
}

/** A key for another service than the maker's has nothing to do with a plan. */
const isElsewhere = (env: NodeJS.ProcessEnv): boolean => Boolean(env.ANTHROPIC_BASE_URL?.trim());

function withoutKeys(engine: string, { key }: BillingFacts, env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const away = new Set([key, ...(engine === 'claude' ? ['ANTHROPIC_AUTH_TOKEN'] : [])]);
  return Object.fromEntries(Object.entries(env).filter(([name]) => !away.has(name)));
}
