import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { RunEvent } from '@vantora/studio-contracts/runs/runEvent.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { lstat, realpath } from 'node:fs/promises';
import { dirname, normalize, resolve } from 'node:path';

import { holds, runFolders } from './runFolders.ts';

// Facts about runs that explain a failure in its report. None of them holds a name, a path or words of the person's.

const touchHoldsMs = 600_000;
const isIndex = (path = '') => /(?:^|[\\/])index\.html$/i.test(path);
const reads =
  /(?:^|["'\s;&|])(?:(?:cat|type|head|tail|less|more|grep|rg|ls|dir|wc|nl|bat|Get-Content|Select-String)\s|sed\s+-n)/i;
const writes =
  />|(?:^|["'\s;&|])(?:tee|rm|del|mv|move|cp|copy|(?:Set|Add)-Content|Out-File|(?:Remove|Move|Copy|New)-Item|(?:sed|perl)\s[^|;&]*-\w*i|-replace)\b/i;

/** How a film's page was last changed by an agent: a film that no longer loads was often changed just before. */
export function createIndexTouch() {
  let last: { kind: string; at: Epoch } | undefined;
  return {
    hear(event: RunEvent, at: Epoch = Date.now()) {
      const kind = touchOf(event);
      if (kind) last = { kind, at };
    },
    read(now: Epoch = Date.now()): { index_touch: string; index_touch_s?: string } {
      if (!last || now - last.at > touchHoldsMs) return { index_touch: 'none' };
      return { index_touch: last.kind, index_touch_s: String(Math.floor((now - last.at) / 1000)) };
    },
  };
}

function touchOf(event: RunEvent): string | undefined {
  if (event.type === 'command') {
    const onlyReads = reads.test(event.command) && !writes.test(event.command);
    return /index\.html/i.test(event.command) && !onlyReads ? 'shell' : undefined;
  }
  if (event.type !== 'step') return undefined;
  const change = event.changes?.findLast(({ path }) => isIndex(path));
  if (change) return `patch_${change.kind}`;
  const byTool: Record<string, string> = { Edit: 'patch_update', MultiEdit: 'patch_update', Write: 'patch_write' };
  return isIndex(event.file) ? byTool[event.name] : undefined;
}

/** Where the agent's last call acted. */
export function lastToolPlace({
  access,
  attachments,
  log,
  projectPath,
}: Pick<AgentJob, 'access' | 'attachments' | 'log' | 'projectPath'>) {
  const call = log.findLast((entry) => entry.kind === 'step' || entry.kind === 'command');
  if (call?.kind === 'command') return 'command';
  if (!call?.file) return 'unseen';
  const file = resolve(projectPath, call.file);
  if (holds(projectPath, file)) return 'project';
  const { readDirs, readOnlyDirs } = runFolders(projectPath, attachments, access);
  return [...readDirs, ...readOnlyDirs].some((folder) => holds(folder, file)) ? 'referenced' : 'elsewhere';
}

/** The agent wanted to change a file that somebody else had changed since it looked. */
export function isStaleRead(text: string): boolean {
  return text.includes('File has been modified since read') || text.includes('file changed since it was read');
}

/**
 * Who has most likely changed the file that a call of an agent was to change. From a run's first write on the person's
 * hands are kept off the film: a file that it has written was changed by one of its own commands.
 */
export function staleBy({ log, projectPath }: Pick<AgentJob, 'log' | 'projectPath'>, callId: string) {
  const call = log.findLast((entry) => entry.kind === 'step' && entry.id === callId);
  const file = call?.kind === 'step' && call.file && resolve(projectPath, call.file);
  return log.some((entry) => entry.kind === 'write' && resolve(projectPath, entry.path) === file) ? 'run' : 'other';
}

/** Agents that cannot start in a folder often stumble over a link or a synced drive. */
export async function folderForm(folder: string, env: NodeJS.ProcessEnv) {
  const real = await realpath(folder).catch(() => undefined);
  let linked = false;
  for (let path = folder; !linked && dirname(path) !== path; path = dirname(path)) {
    linked = (await lstat(path).catch(() => undefined))?.isSymbolicLink() ?? false;
  }
  const drives = [env.OneDrive, env.OneDriveConsumer, env.OneDriveCommercial];
  return {
    gone: real === undefined,
    realDiffers: real !== undefined && normalize(real) !== normalize(folder),
    linked,
    cloud: drives.some((drive) => drive && folder.toLowerCase().startsWith(normalize(drive).toLowerCase())),
  };
}
