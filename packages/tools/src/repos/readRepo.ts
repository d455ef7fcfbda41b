/*
 * Lists folders and reads text files of a repository for an agent, within fixed limits. The real
 * place of a path is what gets opened, while its parts serve the rules and the messages. Text can
 * then be cut to a window of lines, and a budget counts reads and characters per turn.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { constants, open, readdir, stat } from 'node:fs/promises';
import type { RepoPath, RepoRules } from './repoRules.ts';
import { whyUnreadable } from './repoRules.ts';

export const mostFileBytes = 1_000_000;
const mostReadChars = 60_000;
const mostEntries = 500;
const mostReads = 200;
const mostTurnChars = 1_500_000;
const keptTurns = 50;

/** How much of its repositories one turn takes into its context. */
export function createReadBudget() {
  const turns = new Map<string, { reads: number; chars: number }>();
  return function charge(turn: string, chars: number): void {
    const spent = turns.get(turn) ?? { reads: 0, chars: 0 };
    // Checked before anything is counted, so a refused charge leaves the turn as it was. The 200th
    // read can still pass, the 201st cannot.
    if (spent.reads >= mostReads || spent.chars + chars > mostTurnChars)
      throw new Refusal(
        'This turn has read as much of its repos as one turn may. Work from what you have read, or ask the person to send again for more.',
      );
    // A Map keeps the order of insertion. Deleting first moves this turn to the end, so the loop
    // below drops the turns that were charged longest ago.
    turns.delete(turn);
    turns.set(turn, { reads: spent.reads + 1, chars: spent.chars + chars });
    for (const oldest of turns.keys()) {
      if (turns.size <= keptTurns) break;
      turns.delete(oldest);
    }
  };
}

export async function listRepoFolder({ real, parts }: RepoPath, rules: RepoRules): Promise<string> {
  const lines: string[] = [];
  for (const entry of await readdir(real, { withFileTypes: true })) {
    const path = [...parts, entry.name];
    const isFolder = entry.isDirectory();
    if (!whyUnreadable(path) && !(await rules.leavesOut(path, isFolder)))
      lines.push(entry.name + (isFolder ? '/' : ''));
  }
  lines.sort((a, b) => a.localeCompare(b));
  // Counted after sorting, so the cut goes by name: 503 entries give 500 lines and a note of 3
  // more.
  const more = lines.length - mostEntries;
  return [...lines.slice(0, mostEntries), ...(more > 0 ? [`${more} more entries not listed.`] : [])].join('\n');
}

/** The file that was looked at and no other, also when it is exchanged meanwhile. */
export async function readRepoFile({ real, parts }: RepoPath): Promise<string> {
  const name = JSON.stringify(parts.join('/'));
  // A named pipe would keep a plain open waiting for ever.
  const file = await open(real, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0)).catch((cause: unknown) => {
    throw new Refusal(`Not read: ${name} could not be opened as a file.`, { cause });
  });
  try {
    const facts = await file.stat();
    if (!facts.isFile()) throw new Refusal(`Not read: ${name} is not a regular file.`);
    // The path has to lead to the same inode and device as the open handle. The read then goes
    // through the handle, so a later exchange of the path does not change which file is read.
    const now = await stat(real).catch(() => undefined);
    if (now?.ino !== facts.ino || now.dev !== facts.dev)
      throw new Refusal(`Not read: ${name} changed while it was being read.`);
    if (facts.size > mostFileBytes)
      throw new Refusal(`Not read: ${name} is ${Math.round(facts.size / 1024)} KB, over the 1 MB a read takes.`);
    const bytes = await file.readFile();
    if (bytes.includes(0)) throw new Refusal(`Not read: ${name} is no text.`);
    return bytes.toString('utf8');
  } finally {
    await file.close();
  }
}

export interface LineWindow {
  text: string;
  /** The first and last line that is given, and how many there are; from 1. */
  from: number;
  to: number;
  total: number;
}

export function lineWindow(text: string, { from = 1, lines }: { from?: number; lines?: number }): LineWindow {
  // One final line break starts no new line: two lines that both end in a break give a total of 2.
  const all = text.replace(/\r?\n$/, '').split('\n');
  const start = Math.max(1, from);
  const wanted = all.slice(start - 1, lines === undefined ? undefined : start - 1 + lines);
  let size = 0;
  // The running size also grows for lines that are left out, so nothing after the first line that
  // does not fit is kept.
  const kept = wanted.filter((line) => (size += line.length + 1) <= mostReadChars + 1);
  // A first line over the limit is cut, so that the answer is not empty.
  const given = kept.length || !wanted.length ? kept : [wanted[0]!.slice(0, mostReadChars)];
  // A start past the end gives no text and a last line one below the first.
  return { text: given.join('\n'), from: start, to: start + given.length - 1, total: all.length };
}
