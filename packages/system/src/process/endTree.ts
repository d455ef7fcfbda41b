import { execFile } from 'node:child_process';
import { userInfo } from 'node:os';
import { setTimeout as wait } from 'node:timers/promises';
import { promisify } from 'node:util';

import { isRunning, type ProcessRow, listProcesses, treeOf } from './processTable.ts';
import { system32Tool, windowsPowerShell } from './windowsTools.ts';

const run = promisify(execFile);

/**
 * Ends a process with all that it started, also what has left its group: first asked, after `graceMs` forced. Settles
 * when they are gone. `root` must be a child that is still running, or a row that was just checked; with `leaderGone`
 * it has ended, and only what it left in its group is meant.
 */
export async function endTree(root: number, { graceMs = 3000, leaderGone = false } = {}): Promise<void> {
  if (!isOtherProcess(root)) return;
  if (process.platform === 'win32') return leaderGone ? undefined : forceOnWindows(root);
  const rows = await listProcesses().catch(() => undefined);
  if (!rows) return leaderGone ? undefined : signalTree(root, [], 'SIGKILL');
  // An id is not given out again while a group of that name has members.
  if (leaderGone && rows.some((row) => row.pid === root)) return;
  let left = treeOf(root, rows);
  if (!left.length) return;
  if (graceMs > 0) {
    signalTree(root, left, 'SIGTERM');
    left = await remains(root, left, graceMs);
  }
  if (!left.length) return;
  signalTree(root, left, 'SIGKILL');
  await remains(root, left, 1000);
}

/**
 * Ends foreign trees that an earlier listing showed. Answers the roots that were still the same processes, and the
 * person's own. What cannot be made sure of is left alone.
 */
export async function endTrees(roots: ProcessRow[]): Promise<ProcessRow[]> {
  const rows = await listProcesses().catch(() => []);
  const same = roots.filter((root) => isAmong(root, rows));
  const own =
    process.platform === 'win32' && same.length ? ownedBy(userInfo().username, same, await ownersOf(same)) : same;
  await Promise.all(own.map((root) => endTree(root.pid, { graceMs: 0 })));
  return own;
}

/** `owners` has a line for each process: its id, a blank and its user's name. */
export function ownedBy(user: string, rows: ProcessRow[], owners: string): ProcessRow[] {
  const lines = owners.split('\n').map((line) => line.trim().toLowerCase());
  return rows.filter(({ pid }) => lines.includes(`${pid} ${user.toLowerCase()}`));
}

/** The listing of Windows names no users. */
async function ownersOf(rows: ProcessRow[]): Promise<string> {
  const filter = rows.map(({ pid }) => `ProcessId=${pid}`).join(' or ');
  const command = `Get-CimInstance Win32_Process -Filter '${filter}' | ForEach-Object { '{0} {1}' -f $_.ProcessId, (Invoke-CimMethod -InputObject $_ -MethodName GetOwner).User }`;
  const args = ['-NoProfile', '-NonInteractive', '-Command', command];
  const answer = await run(windowsPowerShell(), args, { windowsHide: true, timeout: 20_000 }).catch(() => undefined);
  return answer?.stdout ?? '';
}

function isOtherProcess(pid: unknown): pid is number {
  return Number.isSafeInteger(pid) && Number(pid) > 1 && pid !== process.pid;
}

/** The group in one call, so that nobody slips away by forking; each process hears the signal once. */
function signalTree(root: number, tree: ProcessRow[], signal: NodeJS.Signals) {
  const alone = tree.filter((row) => row.group !== root);
  for (const target of [
    ...(tree.length && alone.length === tree.length ? [] : [-root]),
    ...alone.map((row) => row.pid),
  ]) {
    try {
      process.kill(target, signal);
    } catch {
      // It has ended meanwhile.
    }
  }
}

/** What still lives of a tree after at most `limitMs`, with all that it has started since. */
async function remains(root: number, tree: ProcessRow[], limitMs: number): Promise<ProcessRow[]> {
  const deadline = Date.now() + limitMs;
  for (let pause = 5; ; pause = Math.min(pause * 2, 100)) {
    await wait(pause);
    if (Date.now() < deadline && tree.some(({ pid }) => isRunning(pid))) continue;
    const rows = await listProcesses();
    const left = tree.filter((row) => isAmong(row, rows)).flatMap((row) => treeOf(row.pid, rows));
    const all = [...new Set([...left, ...rows.filter((row) => row.group === root)])];
    if (!all.length || Date.now() >= deadline) return all;
  }
}

/** Ids are reused, so the start must agree; listings round it differently, by up to a second. */
function isAmong(row: ProcessRow, rows: ProcessRow[]) {
  return rows.some((now) => now.pid === row.pid && Math.abs(now.startedAt - row.startedAt) < 1000);
}

async function forceOnWindows(root: number) {
  await run(system32Tool('taskkill.exe'), ['/PID', String(root), '/T', '/F'], { windowsHide: true }).catch(() => {
    try {
      process.kill(root, 'SIGKILL');
    } catch {
      // It has ended already.
    }
  });
}
