/*
 * Runs path checks and searches against a real repository in a temporary folder, with ignore
 * rules, a secrets file and links. The tests share that folder, and two of them add to it: the
 * pipe is still there when the search runs, which passes over it because it is neither file nor
 * folder. The last group needs no files and checks only how lines are cut out of a text.
 */
import { runFile } from '@vantora/system/process/runFile.ts';
import { mkdir, mkdtemp, realpath, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { lineWindow, readRepoFile } from './readRepo.ts';
import { createRepoRules, resolveRepoPath } from './repoRules.ts';
import { runSearch } from './runSearch.ts';

let base: string;
let root: string;
beforeAll(async () => {
  base = await realpath(await mkdtemp(join(tmpdir(), 'vna-repo-')));
  root = join(base, 'repo');
  // `needle` stands in readable and unreadable files alike, so a search that reads too much shows
  // up as an extra line.
  const files: Record<string, string> = {
    'repo/README.md': 'The needle (a+b)\nÉTÉ\n',
    'repo/.gitignore': 'dist/\n*.log\n!keep.log\n',
    'repo/dist/out.js': 'needle',
    'repo/keep.log': 'needle kept',
    'repo/src/.gitignore': '/private.ts\n',
    'repo/src/private.ts': 'needle',
    'repo/src/app.ts': 'a needle\n',
    'repo/.env': 'needle=1',
    'outside/notes.txt': 'needle',
  };
  for (const [path, text] of Object.entries(files)) {
    await mkdir(dirname(join(base, path)), { recursive: true });
    await writeFile(join(base, path), text);
  }
  // Neither name gives anything away: one link leads out of the repo, the other to a file that
  // `dist/` leaves out. Only the resolved path can tell.
  await symlink('../outside', join(root, 'link'));
  await symlink('dist/out.js', join(root, 'built.js'));
});
afterAll(() => rm(base, { recursive: true, force: true }));

test.each([
  { path: 'README.md', says: 'The needle' },
  { path: 'keep.log', says: 'needle kept' },
  { path: '/etc/passwd', says: 'Give a path inside the repo' },
  { path: 'link/notes.txt', says: 'leads outside the repo' },
  { path: '../outside/notes.txt', says: 'leads outside the repo' },
  { path: 'dist/out.js', says: 'leaves that path out' },
  { path: 'built.js', says: 'leaves that path out' },
  { path: 'src/private.ts', says: 'leaves that path out' },
  { path: '.env', says: 'it may hold secrets' },
  { path: 'gone', says: 'Nothing at "gone"' },
])('reading $path: $says', async ({ path, says }) => {
  const read = resolveRepoPath(root, path, createRepoRules(root)).then(readRepoFile);
  // A refusal becomes its message here, so one expectation serves both the readable and the
  // refused paths.
  expect(await read.catch((failure: Error) => failure.message)).toContain(says);
});

test.skipIf(process.platform === 'win32')('a pipe that nobody writes into keeps no read waiting', async () => {
  await runFile('mkfifo', [join(root, 'pipe')]);
  const read = resolveRepoPath(root, 'pipe', createRepoRules(root)).then(readRepoFile);
  await expect(read).rejects.toThrow('is not a regular file');
});

test('a search finds what may be read and nothing else, and a runaway pattern ends it', async () => {
  const usual = { root, parts: [], regex: false, caseSensitive: false };
  const { signal } = new AbortController();
  const search = (asked: { query: string; regex?: boolean }) => runSearch({ ...usual, ...asked }, signal, 600);
  const { lines, files } = await search({ query: 'NEEDLE' });
  // The order is part of the test: names are compared by locale, which puts keep.log before
  // README.md.
  expect([lines, files]).toEqual([
    ['keep.log:1: needle kept', 'README.md:1: The needle (a+b)', 'src/app.ts:1: a needle'],
    expect.any(Number),
  ]);
  expect((await search({ query: '(A+B)' })).lines).toHaveLength(1);
  expect((await search({ query: 'été' })).lines).toHaveLength(1);
  // The escaped space is valid only without the `u` flag, so this fails if patterns from the user
  // are compiled strictly.
  const usualPattern = { query: String.raw`needle\ kept`, regex: true };
  expect((await search(usualPattern)).lines).toHaveLength(1);
  await writeFile(join(root, 'slow.txt'), 'a'.repeat(40));
  // The pattern backtracks over 40 letters without ever matching, so the worker cannot look at its
  // own deadline. The timer in `runSearch` ends it after 1 s plus the 1 s of grace.
  expect(await runSearch({ ...usual, query: '^(a+)+$!', regex: true }, signal, 1)).toMatchObject({ stopped: 'time' });
  await expect(runSearch({ ...usual, query: '(', regex: true }, signal)).rejects.toThrow('Not a valid pattern');
});

// The closing line break does not make a fourth line. A start past the end gives no text and a
// `to` one below `from`.
test.each([
  { ask: { from: 0, lines: 2 }, window: ['a\nb', 1, 2] },
  { ask: { from: 3 }, window: ['c', 3, 3] },
  { ask: { from: 9 }, window: ['', 9, 8] },
])('lines $ask', ({ ask, window }) => {
  const { text, from, to, total } = lineWindow('a\nb\nc\n', ask);
  expect([text, from, to, total]).toEqual([...window, 3]);
});
