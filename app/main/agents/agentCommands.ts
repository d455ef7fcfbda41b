/*
 * Puts the app's own commands into the environment that agents are started with. The work happens
 * once, at the first `addTo` or at `prepareAgain`, and its result is a function that later calls
 * apply to their environment. A failure costs the agent these commands but not its run.
 */
import type { AgentEnvironment } from '@vantora/agents/environment/agentEnvironment.ts';
import { prepareAgentCli } from '@vantora/agents/environment/toolsFolder.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { fileURLToPath } from 'node:url';
import { APP_VERSION } from '../vantoraCli.ts';
import { mediaPrograms } from './turnMediaTools.ts';

/** `vantora` and its neighbours on the Path of agents. They are written anew for each launch, when first needed. */
export function createAgentCommands(
  folder: Folder,
  environment: AgentEnvironment,
  entryEnv: () => Record<string, string>,
) {
  const entry = fileURLToPath(new URL('agentCommand.process.mjs', import.meta.url));
  async function prepare() {
    const env = await environment.get();
    return prepareAgentCli({
      folder,
      entry,
      entryEnv: entryEnv(),
      env,
      version: APP_VERSION,
      programs: mediaPrograms(),
    });
  }
  let prepared: ReturnType<typeof prepare> | undefined;
  return {
    vantora: [process.execPath, entry],
    // Replaces the shared promise at once, so a following `addTo` waits for the new one. A failure
    // reaches the caller.
    prepareAgain: () => (prepared = prepare()),
    /** An agent can write a film without them. */
    async addTo(env: NodeJS.ProcessEnv): Promise<NodeJS.ProcessEnv> {
      try {
        // The promise itself is kept, so agents that start together share one preparation.
        return (await (prepared ??= prepare()))(env);
      } catch (failure) {
        // A failed promise would fail for each later agent too; without it the next call tries
        // again.
        prepared = undefined;
        noteError(failure, 'agentCommands');
        return env;
      }
    },
  };
}
