/*
 * Searches the text files of a repository line by line and puts the outcome into words.
 * `searchRepo` walks the folders in order of name, hands matching lines to `tell` file by file,
 * and returns only the counts and the reason for an early stop; its caller joins the two into a
 * `Found`. A stop reason travels up through the recursion and ends the whole walk. The limits are
 * checked between files and lines, so a pattern stuck on one line has to be ended from outside.
 */
import { escapePattern } from '@vantora/studio-contracts/escapePattern.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readFile, readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { mostFileBytes } from './readRepo.ts';
import { createRepoRules, whyUnreadable } from './repoRules.ts';

export interface RepoQuery {
  query: string;
  regex: boolean;
  caseSensitive: boolean;
}

export interface RepoSearch extends RepoQuery {
  root: Folder;
  /** Where it begins, from the root. */
  parts: string[];
  /**
   * In milliseconds, as `Date.now()` counts them.
   */
  deadline: number;
}

export interface Found {
  lines: string[];
  /**
   * Missing when the search was ended from outside and could not report its counts.
   */
  files?: number;
  /** Binary, too large, or unreadable. */
  skipped?: number;
  stopped?: 'matches' | 'files' | 'time' | 'memory';
}

export const searchLimits = { query: 500, matches: 200, files: 20_000, seconds: 10 };
const mostLine = 300;

/**
 * Throws a `Refusal` for a query that is too long or does not compile, so it also serves as a
 * check before a thread is started. The pattern has no `g` flag, so `test` carries no position
 * over from one line to the next.
 */
export function matcherFor({ query, regex, caseSensitive }: RepoQuery): (line: string) => boolean {
  if (query.length > searchLimits.query) throw new Refusal(`A query is at most ${searchLimits.query} characters.`);
  if (!regex && caseSensitive) return (line) => line.includes(query);
  const source = regex ? query : escapePattern(query);
  try {
    // The strict Unicode form would refuse patterns that every other search takes, such as "font\-size".
    const pattern = new RegExp(source, regex ? (caseSensitive ? '' : 'i') : 'iu');
    return (line) => pattern.test(line);
  } catch (cause) {
    throw new Refusal(`Not a valid pattern: ${(cause as Error).message}`, { cause });
  }
}

/** On a thread of its own: a pattern can take for ever. `tell` gets the lines as they are found. */
export async function searchRepo(search: RepoSearch, tell: (lines: string[]) => void): Promise<Omit<Found, 'lines'>> {
  const matches = matcherFor(search);
  const rules = createRepoRules(search.root);
  const told = { files: 0, skipped: 0 };
  let found = 0;

  async function look(parts: string[]): Promise<Found['stopped']> {
    if (Date.now() > search.deadline) return 'time';
    if (told.files >= searchLimits.files) return 'files';
    const file = join(search.root, ...parts);
    const facts = await stat(file).catch(() => undefined);
    const bytes =
      facts?.isFile() && facts.size <= mostFileBytes ? await readFile(file).catch(() => undefined) : undefined;
    // A zero byte marks a file as binary. An empty file passes and counts as searched.
    if (!bytes || bytes.includes(0)) {
      told.skipped++;
      return undefined;
    }
    told.files++;
    const lines: string[] = [];
    for (const [at, line] of bytes.toString('utf8').split('\n').entries()) {
      if (!matches(line)) continue;
      // Stops only at a match beyond the limit, so exactly 200 matches still count as complete.
      // With 198 found and three more in this file, two are told and the third ends the search.
      if (found + lines.length >= searchLimits.matches) {
        tell(lines);
        return 'matches';
      }
      lines.push(`${parts.join('/')}:${at + 1}: ${line.trim().slice(0, mostLine)}`);
    }
    found += lines.length;
    if (lines.length) tell(lines);
    return undefined;
  }

  async function walk(parts: string[]): Promise<Found['stopped']> {
    const entries = await readdir(join(search.root, ...parts), { withFileTypes: true }).catch(() => []);
    // Sorted so that the same files come first each time, which matters when a limit cuts the
    // search short.
    for (const entry of entries.toSorted((a, b) => a.name.localeCompare(b.name))) {
      const path = [...parts, entry.name];
      // Links are not followed: what they name is found where it lies, if that is inside.
      if (whyUnreadable(path) || (!entry.isFile() && !entry.isDirectory())) continue;
      // Testing the path alone is enough, since the walk enters a folder only after it has passed
      // this line.
      if (await rules.leavesOut(path, entry.isDirectory())) continue;
      const stopped = await (entry.isDirectory() ? walk(path) : look(path));
      if (stopped) return stopped;
    }
    return undefined;
  }

  // The starting place is taken as given; only what lies below it is held against the rules. If it
  // does not exist, the search fails here.
  const isFolder = (await stat(join(search.root, ...search.parts))).isDirectory();
  const stopped = await (isFolder ? walk(search.parts) : look(search.parts));
  return { ...told, ...(stopped && { stopped }) };
}

const reasons: Record<NonNullable<Found['stopped']>, string> = {
  matches: `stopped after ${searchLimits.matches} matching lines, and there are more`,
  files: `stopped after searching ${searchLimits.files} files`,
  time: `stopped at the ${searchLimits.seconds} s time limit`,
  memory: 'the search ran out of memory and was stopped',
};

/**
 * Leaves out what is not known. One line from three files reads "1 matching line in 3 files
 * searched."; without `files` that middle part is dropped.
 */
export function searchSummary({ lines, files, skipped = 0, stopped }: Found): string {
  const count =
    lines.length === 0 ? 'No line matches' : lines.length === 1 ? '1 matching line' : `${lines.length} matching lines`;
  const where = files === undefined ? '' : ` in ${files} ${files === 1 ? 'file' : 'files'} searched`;
  const left = skipped ? ` (${skipped} skipped: binary, over 1 MB, or unreadable)` : '';
  const partial = stopped ? ` Results are partial: ${reasons[stopped]}. Narrow the query or the path.` : '';
  return `${count}${where}${left}.${partial}`;
}
