import { chmod, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import type { CodexStart } from '../commandLines/codex.ts';

/** How one agent process is started. */
export interface SpawnPlan {
  program: string;
  args: string[];
  cwd: string;
  env: NodeJS.ProcessEnv;
  /** What a process of one turn reads on its input… */
  input?: string;
  /** …or, for Codex as a server, what it is asked to do. */
  codex?: CodexStart;
  /** It runs through the launcher of the app's own agent package: what that was told is on, and the tools it serves. */
  harness?: { features: string[]; tools: string[] };
  /** Why it may not use the computer. */
  computerOff?: string;
  /** By which the app's tools know who calls; absent where it was given none. */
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

export function removeFolder(folder: string): Promise<void> {
  return rm(folder, { recursive: true, force: true }).catch(() => {});
}
