/*
 * Turns a project's ".vantoraignore" into one test on paths. Its text is read once, with a size
 * limit, each remaining line becomes a regular expression, and the returned function joins these
 * with the fixed rule of `isListed`. A file that can't be read and a rule that isn't accepted both
 * end in a `Refusal`, so no part of the rules is applied alone.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { constants, lstat, open } from 'node:fs/promises';
import { join } from 'node:path';
import { isListed } from './projectFiles.ts';

export type IsIgnored = (path: ProjectPath) => boolean;

const mostBytes = 65_536;

export const isAlwaysIgnored: IsIgnored = (path) => !isListed(path);

/** What the person keeps out of the app's work on the whole project, by its ".vantoraignore". */
export async function readIgnoreRules(project: Folder): Promise<IsIgnored> {
  const text = await readRules(join(project, '.vantoraignore')).catch((cause: unknown) => {
    throw new Refusal('.vantoraignore must be a regular file inside the project, smaller than 64 KiB.', { cause });
  });
  const lines = text.split('\n').map((line) => line.trim());
  // Blank lines and lines starting with "#" are dropped, so a missing file, read as empty text,
  // gives no patterns.
  const patterns = lines.filter((line) => line && !line.startsWith('#')).map(patternOf);
  return (path) => isAlwaysIgnored(path) || patterns.some((pattern) => pattern.test(path));
}

async function readRules(file: string): Promise<string> {
  const named = await unlessMissing(lstat(file));
  if (!named) return '';
  // Opening must neither follow a link nor wait on a pipe; a platform without these flags adds 0
  // instead.
  const handle = await open(file, constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0) | (constants.O_NONBLOCK ?? 0));
  try {
    const { dev, ino } = await handle.stat();
    // The name could be replaced between `lstat` and `open`, so the opened file must have the same
    // device and inode.
    if (!named.isFile() || named.dev !== dev || named.ino !== ino) throw new Error('It is no plain file.');
    const { buffer, bytesRead } = await handle.read(Buffer.alloc(mostBytes), 0, mostBytes, 0);
    // A full buffer can't show whether more follows, so exactly 65,536 bytes are refused too.
    if (bytesRead === mostBytes) throw new Error('It is too large.');
    return buffer.toString('utf8', 0, bytesRead);
  } finally {
    await handle.close();
  }
}

/** A rule covers a file or a whole folder; one with a star and no slash does so at any depth. */
function patternOf(line: string): RegExp {
  const rule = line.replace(/\/$/, '').normalize('NFC');
  const pieces = rule.split('*');
  const source = pieces.map((piece) => piece.replaceAll(/[$()+.?[\\\]^{|}]/g, String.raw`\$&`)).join('[^/]*');
  // "*.mov" also matches "a/b.mov", while "drafts" matches "drafts/a.json" but not
  // "old/drafts/a.json".
  const pattern = new RegExp(`${pieces.length > 1 && !rule.includes('/') ? '(?:^|/)' : '^'}${source}(?:/|$)`);
  const leadsAway = /^(?:!|[a-z]:)|\\/i.test(rule) || rule.split('/').some((name) => ['', '.', '..'].includes(name));
  // A rule that matches the film's own page is refused here, once, rather than when paths are
  // tested.
  if (pieces.length > 2 || leadsAway || pattern.test(FILM_PAGE))
    throw new Refusal(
      '.vantoraignore accepts project-relative paths or patterns with one * wildcard. Negation, traversal, and excluding index.html are not supported.',
    );
  return pattern;
}
