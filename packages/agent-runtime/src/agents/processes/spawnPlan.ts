import { chmod, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { tokenVariable } from '../commandLines/runOptions.ts';

/** How one agent process is started. */
export interface SpawnPlan {
  program: string;
  args: string[];
  cwd: string;
  env: NodeJS.ProcessEnv;
  /** By which the app's tools know who calls. */
  toolsKey?: string;
  /** Ends all that only this process needs: private files, its right to the tools. */
  release: () => Promise<void>;
}

/** A folder that nobody else on this computer can read. */
export async function makePrivateFolder(purpose: string): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), `vna-${purpose}-`));
  await chmod(folder, 0o700);
  return folder;
}

export async function removeFolders(folders: readonly string[]): Promise<void> {
  await Promise.all(folders.map((folder) => rm(folder, { recursive: true, force: true }).catch(() => {})));
}

/**
 * Claude Code reads its tool servers from an argument or a file. Arguments can be seen by everybody on the computer, so
 * the token goes into a file; the agent's own commands do not inherit it either.
 */
export async function hideToolToken(
  plan: Pick<SpawnPlan, 'args' | 'env'>,
  folders: string[],
): Promise<Pick<SpawnPlan, 'args' | 'env'>> {
  const { [tokenVariable]: token, ...env } = plan.env;
  const place = plan.args.indexOf('--mcp-config') + 1;
  const config = place ? plan.args[place] : undefined;
  if (!token || !config?.startsWith('{')) return { args: plan.args, env };
  const folder = await makePrivateFolder('run');
  folders.push(folder);
  const file = join(folder, 'mcp-config.json');
  await writeFile(file, config.replaceAll(`\${${tokenVariable}}`, token), { mode: 0o600 });
  return { env, args: plan.args.with(place, file) };
}
