import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { type ProcessDescription, describeProcess } from '@vantora/system/process/describeProcess.ts';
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

interface Search {
  /** The project's folder, as it was given and as the system spells it. */
  folders: Folder[];
  startedAt: Epoch;
  platform?: string;
}

/**
 * Ends what a run has left behind outside its own process tree, and answers of which kinds that was. Only servers that
 * began with the run, work in its project and have lost whoever started them.
 */
export async function endLeftovers(project: Folder, startedAt: Epoch): Promise<string[]> {
  const [rows, folder] = await Promise.all([listProcesses(), realpath(project)]);
  const left = await findLeftovers(rows, { folders: [project, folder], startedAt });
  const ended = new Set(left.length ? await endTrees(left.map(({ row }) => row)) : []);
  return left.filter(({ row }) => ended.has(row)).map(({ kind }) => kind);
}

/** The topmost process of each forgotten server; all below it goes with it. */
export async function findLeftovers(rows: ProcessRow[], search: Search) {
  const { startedAt, platform = process.platform } = search;
  const ours = new Set(treeOf(process.pid, rows));
  const young = rows.filter((row) => row.user === ownUser && row.startedAt >= startedAt - slackMs && !ours.has(row));

  async function look(row: ProcessRow): Promise<{ row: ProcessRow; kind: string }[]> {
    const facts = await describeProcess(row, { platform });
    const kind = facts && kindOf(facts, search);
    if (kind) return [{ row, kind }];
    // On Windows a command's shell stays above it. One that waits for the person's typing was given no command.
    if (platform !== 'win32' || !/(?:^|\s)(?:\/c|-c|-command)\s/i.test(facts?.script ?? '')) return [];
    const below = young.filter(
      (other) => other.parent === row.pid && other.startedAt >= row.startedAt && other !== row,
    );
    return (await Promise.all(below.map(look))).flat();
  }

  const found = await Promise.all(young.map(async (row) => ((await isOrphan(row, rows)) ? look(row) : [])));
  return found.flat();
}

/** On Windows a process tells nobody its folder: there its command must name the project. */
function kindOf({ cwd, program, script }: ProcessDescription, { folders, platform = process.platform }: Search) {
  const spelt = (text: string) => (platform === 'win32' ? text.replaceAll('\\', '/').toLowerCase() : text);
  const line = `${spelt(program)} ${spelt(script)} `;
  const names = folders.flatMap((folder) => [`${spelt(folder)}/`, `${spelt(folder)} `]);
  const isInside =
    platform === 'win32'
      ? names.some((name) => line.includes(name))
      : cwd !== undefined && folders.some((folder) => holds(folder, cwd));
  // A project that is called "serve" makes no server of a player that shows its film.
  const command = names.reduce((text, name) => text.replaceAll(name, ' '), line);
  return isInside ? kinds.find(({ words }) => words.test(command))?.kind : undefined;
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
async function isOrphan({ parent, startedAt }: ProcessRow, rows: ProcessRow[]): Promise<boolean> {
  const above = rows.find(({ pid }) => pid === parent);
  // Windows keeps the id of a parent that is gone, and gives it out again.
  if (!above || parent === 1 || above.startedAt > startedAt + slackMs) return true;
  // The manager of a person's services takes in their orphans, and lets nobody see more of it than this.
  return /\bsystemd\b.*--user/.test(await readFile(`/proc/${parent}/cmdline`, 'utf8').catch(() => ''));
}
