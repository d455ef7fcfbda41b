import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { describeProcess } from '@vantora/system/process/describeProcess.ts';
import { endTrees } from '@vantora/system/process/endTree.ts';
import { type ProcessRow, listProcesses, ownUser, treeOf } from '@vantora/system/process/processTable.ts';
import { readFile, realpath } from 'node:fs/promises';
import { basename } from 'node:path';

import { holds } from './runFolders.ts';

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
      name: basename(row.program ?? (await describeProcess(row))?.program ?? ''),
      seconds: Math.round((Date.now() - row.startedAt) / 1000),
    })),
  );
}

/** Nobody waits for it any more. What the person started in a terminal hangs on that terminal's shell. */
async function isOrphan({ parent }: ProcessRow, rows: ProcessRow[]): Promise<boolean> {
  const above = rows.find(({ pid }) => pid === parent);
  if (!above || parent === 1) return true;
  // The manager of a person's services takes in their orphans, and lets nobody see more of it than this.
  return /\bsystemd\b.*--user/.test(await readFile(`/proc/${parent}/cmdline`, 'utf8').catch(() => ''));
}

/** Empty for a process that has ended, or that is not the person's to look into. */
async function commandOf(row: ProcessRow): Promise<string> {
  const facts = await describeProcess(row);
  return facts ? `${facts.program} ${facts.script}` : '';
}

async function worksIn(row: ProcessRow, folder: Folder): Promise<boolean> {
  const { cwd } = (await describeProcess(row)) ?? {};
  return cwd !== undefined && holds(folder, cwd);
}
