import { describeProcess } from '@vantora/system/process/describeProcess.ts';
import { endTrees } from '@vantora/system/process/endTree.ts';
import { helperFailure } from '@vantora/system/process/helperPrograms.ts';
import { type ProcessRow, listProcesses, treeOf } from '@vantora/system/process/processTable.ts';
import { runFile } from '@vantora/system/process/runFile.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';
import { win32 } from 'node:path';

import { isOwnPreview } from '../previewProcesses.ts';
import { isRecord } from '../projectFolder.ts';

export interface FolderHolders {
  /** Trees of processes that were the app's own leftovers. */
  ended: number;
  /** The first program that was left alone. */
  kept?: { kind: string; name: string };
}

export interface HolderParts {
  platform?: string;
  /** The program that asks Windows who has a folder open; it lies beside an installed app. */
  reader: string;
  run?: typeof runFile;
  list?: typeof listProcesses;
  end?: typeof endTrees;
}

const knownPrograms: Record<string, { kind: string; name: string }> = {
  explorer: { kind: 'explorer', name: 'File Explorer' },
  code: { kind: 'editor', name: 'Visual Studio Code' },
  cmd: { kind: 'terminal', name: 'a terminal' },
  powershell: { kind: 'terminal', name: 'a terminal' },
  pwsh: { kind: 'terminal', name: 'a terminal' },
  onedrive: { kind: 'sync', name: 'OneDrive' },
  dropbox: { kind: 'sync', name: 'Dropbox' },
};

/** Windows moves no folder that a program has open. Previews that an agent left there are ended; all else is only named. */
export function createFolderHolders(parts: HolderParts) {
  const { platform = process.platform, reader, run = runFile, list = listProcesses, end = endTrees } = parts;
  const told = new Set<string>();

  async function read(...args: string[]): Promise<Record<string, unknown>> {
    try {
      const answer: unknown = JSON.parse((await run(reader, args, { timeoutMs: 5000, graceMs: 0 })).stdout);
      return isRecord(answer) ? answer : {};
    } catch (failure) {
      const kind = helperFailure(failure, 1);
      if (!told.has(kind)) noteError(failure, 'folderRead', { kind });
      told.add(kind);
      return {};
    }
  }

  /** A server's drive would be asked about every file. */
  async function holderPids(folder: string): Promise<unknown[]> {
    const { kind } = await read('--drive-kind', folder);
    if (!['fixed', 'removable', 'ramdisk'].includes(String(kind))) return [];
    const { holders } = await read('--holders', folder);
    return Array.isArray(holders) ? holders.filter(isRecord).map(({ pid }) => pid) : [];
  }

  /** Nothing where folders cannot be held, or the processes cannot be listed. */
  return async (folder: string): Promise<FolderHolders | undefined> => {
    const rows = platform === 'win32' ? await list().catch(() => undefined) : undefined;
    if (!rows) return undefined;
    const pids = await holderPids(folder);
    const holders = rows.filter(
      (row) => row.pid !== process.pid && row.program && (pids.includes(row.pid) || namesFolder(row, folder)),
    );
    const described = await Promise.all(holders.map((row) => describeProcess(row, { platform })));
    const ended = await end(holders.filter((_row, at) => isOwnPreview(described[at])));
    ended.forEach(() => track('leftover_ended', { kind: 'preview' }));
    const gone = new Set(ended.flatMap(({ pid }) => treeOf(pid, rows)));
    const kept = holders.find((row) => !gone.has(row));
    const name = kept && win32.parse(kept.program!).name;
    return { ended: ended.length, ...(name && { kept: knownPrograms[name.toLowerCase()] ?? { kind: 'other', name } }) };
  };
}

/** "C:\Film 2" is not named by a line with "C:\Film 23". */
function namesFolder({ line = '' }: ProcessRow, folder: string): boolean {
  const plain = (text: string) => text.toLowerCase().replaceAll('/', '\\');
  const pieces = plain(line).split(plain(folder)).slice(1);
  return pieces.some((after) => /^($|["\\]| -)/.test(after));
}
