import { execFile } from 'node:child_process';
import { readFileSync, readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { promisify } from 'node:util';

import { codeOf } from '../files/retryWhileBusy.ts';
import { windowsPowerShell } from './windowsTools.ts';

const run = promisify(execFile);

export interface ProcessRow {
  pid: number;
  parent: number;
  /** The process group's leader; 0 on Windows, which has no groups. */
  group: number;
  /** The user's id; 0 on Windows, which has none. */
  user: number;
  /** Milliseconds since the epoch. With `pid` it names one process for good, since ids are reused. */
  startedAt: number;
  /** Program and command line, where the listing has them (Windows). */
  program?: string;
  line?: string;
}

export const ownUser = process.getuid?.() ?? 0;

export async function listProcesses(): Promise<ProcessRow[]> {
  if (process.platform === 'linux') return linuxProcesses();
  if (process.platform === 'win32') return windowsProcesses();
  const { stdout } = await run('/bin/ps', ['-A', '-o', 'pid=,ppid=,pgid=,uid=,lstart='], {
    env: { ...process.env, LC_ALL: 'C', TZ: 'UTC' },
    maxBuffer: 1 << 26,
    timeout: 10_000,
  });
  return parsePs(stdout);
}

/** `root`, what is left of its process group, and everything that these started, parents first. */
export function treeOf(root: number, rows: ProcessRow[]): ProcessRow[] {
  const children = new Map<number, ProcessRow[]>();
  for (const row of rows) {
    const siblings = children.get(row.parent);
    if (siblings) siblings.push(row);
    else children.set(row.parent, [row]);
  }
  const tree = new Set(rows.filter((row) => row.pid === root || row.group === root));
  // A set is walked on through what is added on the way.
  for (const row of tree) for (const child of children.get(row.pid) ?? []) tree.add(child);
  return [...tree];
}

export function parsePs(text: string): ProcessRow[] {
  return text
    .split('\n')
    .map((line) => line.trim().split(/\s+/))
    .filter((words) => words.length > 4)
    .map(([pid, parent, group, user, ...start]) => ({
      pid: Number(pid),
      parent: Number(parent),
      group: Number(group),
      user: Number(user),
      startedAt: Date.parse(`${start.join(' ')} UTC`),
    }));
}

/**
 * With its id this names one process for good; nothing when it has ended. On Linux it does not depend on the clock, which
 * may be set meanwhile, and costs nothing.
 */
export async function birthOf(pid: number): Promise<number | undefined> {
  if (process.platform === 'linux') return linuxProcess(String(pid), 0)?.startedAt;
  if (pid === process.pid) return Math.round(Date.now() - process.uptime() * 1000);
  return (await listProcesses()).find((row) => row.pid === pid)?.startedAt;
}

/** Costs next to nothing, where a listing reads a file for every process of the computer. */
export function isRunning(pid: number): boolean {
  if (process.platform === 'linux') return linuxProcess(String(pid), 0) !== undefined;
  try {
    return process.kill(pid, 0);
  } catch (failure) {
    return codeOf(failure) === 'EPERM'; // another user's
  }
}

/** About a millisecond of reading. File by file in the background the whole would take ten times as long. */
const readInOneGo = 32;

/** Small systems lack `ps`. */
async function linuxProcesses(): Promise<ProcessRow[]> {
  const bootedAt = Number(/^btime (\d+)$/m.exec(readFileSync('/proc/stat', 'utf8'))?.[1]) * 1000;
  const pids = () => readdirSync('/proc').filter((name) => /^\d+$/.test(name));
  const rows = new Map<string, ProcessRow | undefined>();
  for (const pid of pids()) {
    rows.set(pid, linuxProcess(pid, bootedAt));
    if (rows.size % readInOneGo === 0) await nextTurn();
  }
  // Without those that have ended meanwhile, with those that have begun.
  return pids().flatMap((pid) => (rows.has(pid) ? rows.get(pid) : linuxProcess(pid, bootedAt)) ?? []);
}

function linuxProcess(pid: string, bootedAt: number): ProcessRow | undefined {
  const folder = join('/proc', pid);
  try {
    const line = readFileSync(join(folder, 'stat'), 'utf8');
    // The program's name stands in brackets and may itself hold blanks and brackets.
    const fields = line.slice(line.lastIndexOf(')') + 2).split(' ');
    if (fields[0] === 'Z') return undefined; // ended, only not yet collected by its parent
    return {
      pid: Number(pid),
      parent: Number(fields[1]),
      group: Number(fields[2]),
      user: statSync(folder).uid,
      startedAt: bootedAt + Number(fields[19]) * 10, // counted in hundredths of a second since the boot
    };
  } catch {
    return undefined; // ended meanwhile
  }
}

async function windowsProcesses(): Promise<ProcessRow[]> {
  const command =
    'Get-CimInstance Win32_Process | Select-Object ProcessId,ParentProcessId,CreationDate,ExecutablePath,CommandLine | ConvertTo-Json -Compress';
  const { stdout } = await run(windowsPowerShell(), ['-NoProfile', '-NonInteractive', '-Command', command], {
    windowsHide: true,
    maxBuffer: 1 << 26,
    timeout: 20_000,
  });
  return parseWindowsProcesses(stdout);
}

export function parseWindowsProcesses(text: string): ProcessRow[] {
  if (!text.trim()) return [];
  const items = [JSON.parse(text)].flat() as Record<string, unknown>[];
  return items.map((item) => {
    const created = String(item.CreationDate ?? '');
    return {
      pid: Number(item.ProcessId),
      parent: Number(item.ParentProcessId),
      group: 0,
      user: 0,
      startedAt: Number(/\/Date\((\d+)/.exec(created)?.[1] ?? Date.parse(created)),
      program: String(item.ExecutablePath ?? ''),
      line: String(item.CommandLine ?? ''),
    };
  });
}
