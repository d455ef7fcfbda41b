/*
 * Keeps the last usage-limit failure of the engine `agy` for each model and answers with it while
 * its reset time lies ahead and the sign-in files are unchanged. `note` fills and clears the map
 * that `heldFailure` reads.
 */
import type { RunFailure } from '@vantora/studio-contracts/runs/runFailure.ts';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';

import { homeOf } from '../environment/agentHomes.ts';

interface Run {
  engine: string;
  model?: string;
}

/** Changes with another sign-in. */
async function signInStamp(env: NodeJS.ProcessEnv): Promise<string> {
  const files = ['oauth_creds.json', 'google_accounts.json'].map((name) => join(homeOf(env), '.gemini', name));
  const facts = await Promise.all(files.map((file) => stat(file).catch(() => undefined)));
  // A missing file becomes null in the JSON, so signing in for the first time changes the stamp as
  // well.
  return JSON.stringify(facts.map((file) => file?.mtimeMs));
}

/** Antigravity takes minutes to find out that its limit is still reached, so until that ends it is not asked again. */
export function createLimitHold() {
  // Runs that name no model share the key undefined.
  const reached = new Map<string | undefined, { failure: RunFailure; stamp: string }>();
  return {
    async note({ engine, model }: Run, failure: RunFailure | undefined, env: NodeJS.ProcessEnv): Promise<void> {
      if (engine !== 'agy') return;
      if (!failure) reached.delete(model);
      else if (failure.kind === 'usage-limit' && failure.resetsAt)
        reached.set(model, { failure, stamp: await signInStamp(env) });
    },
    async heldFailure({ engine, model }: Run, env: NodeJS.ProcessEnv): Promise<RunFailure | undefined> {
      const known = engine === 'agy' ? reached.get(model) : undefined;
      // The time is compared first, so the files are looked at only for a limit that has not
      // ended.
      const holds = known && known.failure.resetsAt! > Date.now() && known.stamp === (await signInStamp(env));
      return holds ? { ...known.failure, notTaken: true } : undefined;
    },
  };
}
