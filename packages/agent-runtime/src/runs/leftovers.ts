import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { endTrees } from '@vantora/system/process/endTree.ts';
import { type ProcessRow, listProcesses, ownUser, treeOf } from '@vantora/system/process/processTable.ts';
import { runFile } from '@vantora/system/process/runFile.ts';
import { readFile, readlink, realpath } from 'node:fs/promises';
import { basename, isAbsolute, relative } from 'node:path';

/** Servers that agents start to look at their work, and forget. A player that they opened for the person is none. */
const kinds: { kind: string; words: RegExp }[] = [
  { kind: 'preview', words: /\bvantora(?:\.mjs|\.cmd|\/cli\.js)?['"]?\s+(?:preview|render|capture|snapshot|check)\b/ },
  { kind: 'server', words: /\bhttp\.server\b|\bhttp-server\b|\bvite\b|\blive-server\b|\bserve\b|\bphp -S\b/ },
];

/** A listing rounds the times of its processes. */
const slackMs = 2000;

/**
 * Ends what a run has left behind outside its own process tree, and answers of which kinds that was. Only servers that
 * began with the run, work in its project and have lost whoever started them.
 */
export async function endLeftovers(project: Folder, startedAt: Epoch): Promise<string[]> {
  if (process.platform === 'win32') return []; // there a process tells nobody its folder
  const [rows, folder] = await Promise.all([listProcesses(), realpath(project)]);
  const ours = new Set(treeOf(process.pid, rows));
  const young = rows.filter(
    (row) => row.user === ownUser && row.startedAt >= startedAt - slackMs && !ours.has(row) && row.pid !== process.pid,
  );
  const found = await Promise.all(
    young.map(async (row) => {
      const line = await commandOf(row);
      const kind = kinds.find(({ words }) => words.test(line))?.kind;
      return kind && (await isOrphan(row, rows)) && (await worksIn(row, folder)) ? [{ row, kind }] : [];
    }),
  );
  const left = found.flat();
  // Of a server and its helpers the topmost is ended, with all below it.
  const tops = left.filter(({ row }) => !left.some((other) => other.row.pid === row.parent));
  const ended = new Set(tops.length ? await endTrees(tops.map(({ row }) => row)) : []);
  return tops.filter(({ row }) => ended.has(row)).map(({ kind }) => kind);
}

/** What runs below an agent that has come to a halt, by the names of the programs alone. */
export async function busyProcesses(pid: number | undefined): Promise<{ name: string; seconds: number }[]> {
  const rows = pid === undefined ? [] : treeOf(pid, await listProcesses().catch(() => []));
  const below = rows.filter((row) => row.pid !== pid).slice(0, 10);
  return Promise.all(
    below.map(async (row) => ({
      name: basename(row.program ?? (await commandOf(row)).split(' ')[0]!),
      seconds: Math.round((Date.now() - row.startedAt) / 1000),
    })),
  );
}

/** Nobody waits for it any more. What the person started in a terminal hangs on that terminal's shell. */
async function isOrphan({ parent }: ProcessRow, rows: ProcessRow[]): Promise<boolean> {
  const above = rows.find(({ pid }) => pid === parent);
  return !above || parent === 1 || /\bsystemd\b.*--user/.test(await commandOf(above));
}

/** Empty for a process that has ended, or that is not the person's to look into. */
async function commandOf({ pid }: ProcessRow): Promise<string> {
  const reading =
    process.platform === 'linux'
      ? readFile(`/proc/${pid}/cmdline`, 'utf8').then((text) => text.replaceAll('\0', ' '))
      : runFile('/bin/ps', ['-o', 'args=', '-p', String(pid)]).then(({ stdout }) => stdout);
  return reading.catch(() => '');
}

async function worksIn({ pid }: ProcessRow, folder: Folder): Promise<boolean> {
  const reading =
    process.platform === 'linux'
      ? readlink(`/proc/${pid}/cwd`)
      : runFile('/usr/sbin/lsof', ['-a', '-d', 'cwd', '-p', String(pid), '-Fn']).then(
          ({ stdout }) => /^n(.+)$/m.exec(stdout)?.[1],
        );
  const place = await reading.catch(() => undefined);
  if (!place) return false;
  const inside = relative(folder, place);
  return !inside.startsWith('..') && !isAbsolute(inside);
}
