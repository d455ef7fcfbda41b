import { readFile } from 'node:fs/promises';

import { runFile } from './runFile.ts';
import { windowsPowerShell } from './windowsTools.ts';

const MB = 1024 * 1024;
/** Reports may name these; any other is "other". */
const knownNames = new Set([
  'claude',
  'codex',
  'agy',
  'node',
  'ffmpeg',
  'ffprobe',
  'chrome',
  'chrome-headless-shell',
  'git',
  'python',
  'uv',
]);
const fields = 'ProcessId,ParentProcessId,Name,CreationDate,WorkingSetSize,PrivatePageCount';

/** A row of Windows' own list of processes. */
interface WindowsProcess {
  ProcessId: number;
  ParentProcessId: number;
  Name?: string;
  CreationDate?: string;
  WorkingSetSize?: number;
  PrivatePageCount?: number;
}

/** The list as JSON, without the process that makes it. */
async function listWindowsMemory(): Promise<string> {
  const command = `Get-CimInstance Win32_Process -Filter "ProcessId != $PID" | Select-Object ${fields} | ConvertTo-Json -Compress`;
  return (
    await runFile(windowsPowerShell(), ['-NoProfile', '-NonInteractive', '-Command', command], { timeoutMs: 20_000 })
  ).stdout;
}

/** Megabytes that each of these processes holds in memory; one that is gone is left out. */
export async function residentMb(pids: readonly number[]): Promise<[pid: number, mb: number][]> {
  if (pids.length === 0) return [];
  if (process.platform === 'win32')
    return windowsRecords(await listWindowsMemory(), Date.now())
      .filter(({ pid }) => pids.includes(pid))
      .map(({ pid, mb }) => [pid, mb]);
  const ofLinux = async (pid: number) =>
    `${pid} ${/VmRSS:\s*(\d+)/.exec(await readFile(`/proc/${pid}/status`, 'utf8').catch(() => ''))?.[1]}`;
  const text =
    process.platform === 'linux'
      ? (await Promise.all(pids.map(ofLinux))).join('\n')
      : (await runFile('/bin/ps', ['-o', 'pid=,rss=', '-p', pids.join()], { timeoutMs: 5000 })).stdout;
  return [...text.matchAll(/^ *(\d+) +(\d+)/gm)].map(([, pid, kilobytes]) => [
    Number(pid),
    Math.round(Number(kilobytes) / 1024),
  ]);
}

function rowsOf(list: string) {
  const rows = (list.trim() ? [JSON.parse(list)].flat() : []) as WindowsProcess[];
  return rows.flatMap((row) => {
    const born = Number(/\d+/.exec(row.CreationDate ?? '')?.[0]);
    return row.Name && born > 0 ? { ...row, name: row.Name.replace(/\.exe$/i, ''), born } : [];
  });
}

export function windowsRecords(list: string, now: number) {
  return rowsOf(list).map(({ name, born, ProcessId: pid, ParentProcessId: ppid, WorkingSetSize: bytes = 0 }) => {
    return { name, pid, ppid, age_s: Math.max(0, Math.floor((now - born) / 1000)), mb: Math.round(bytes / MB) };
  });
}

/** What all that `root` has started holds for itself. `roots` count as its children too, whoever their parent is. */
export function childrenMemory(
  list: string,
  root: number,
  { without = [], roots = [] }: Record<string, readonly number[]> = {},
) {
  const rows = rowsOf(list);
  const children = new Set(rows.filter(({ ProcessId }) => roots.includes(ProcessId)));
  const parents = [{ ProcessId: root, born: 0 }, ...children];
  for (const parent of parents) {
    // Ids are used again: what is older than its "parent" had another.
    for (const row of rows) {
      if (
        row.ParentProcessId !== parent.ProcessId ||
        row.born < parent.born ||
        row.ProcessId === root ||
        children.has(row)
      )
        continue;
      children.add(row);
      parents.push(row);
    }
  }
  const counted = [...children]
    .filter(({ ProcessId }) => !without.includes(ProcessId))
    .map(({ name, PrivatePageCount: bytes = 0 }) => ({ name, bytes }));
  const [largest] = counted.toSorted((one, other) => other.bytes - one.bytes);
  return {
    children_private_mb: Math.round(counted.reduce((sum, { bytes }) => sum + bytes, 0) / MB),
    ...(largest && {
      largest_child: knownNames.has(largest.name.toLowerCase()) ? largest.name.toLowerCase() : 'other',
    }),
  };
}
