import { isAlive } from '@vantora/system/process/isAlive.ts';
import { chmod, mkdtemp, readdir, rm } from 'node:fs/promises';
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
  /** Tells the app's tools which run calls them; absent for an agent without these tools. */
  toolsKey?: string;
  /** Ends all that only this process needs: private files, its right to the tools. */
  release: () => Promise<void>;
}

const privateName = /^vna-[a-z-]+-(\d+)-\w{6}$/;

/** A folder that nobody else on this computer can read. It names the app's process, by which a later start knows it. */
export async function makePrivateFolder(purpose: string): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), `vna-${purpose}-${process.pid}-`));
  await chmod(folder, 0o700);
  return folder;
}

export function removeFolder(folder: string): Promise<void> {
  return rm(folder, { recursive: true, force: true }).catch(() => {});
}

/** An app that was ended from outside has left the private folders of its runs, which may hold a token. */
export async function sweepPrivateFolders(): Promise<void> {
  const names = await readdir(tmpdir()).catch(() => []);
  const left = names.filter((name) => {
    const [, owner] = privateName.exec(name) ?? [];
    return owner !== undefined && !isAlive(Number(owner));
  });
  await Promise.all(left.map((name) => removeFolder(join(tmpdir(), name))));
}
