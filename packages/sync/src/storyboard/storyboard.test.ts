/*
 * Checks how a markdown plan is turned into a board, and when that board counts as belonging to a
 * version of the project. The parser tests work in memory: they put rows under one shared table
 * head and compare what comes back. The last test runs in a temporary project on the disk, where
 * every step builds on the files that the steps before it left, so their order matters.
 */
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { parseStoryboardBoard } from './parseStoryboard.ts';
import { boardMatchesManifest, writeStoryboardBoard } from './storyboardBoard.ts';

/**
 * Ends in a line break, so that rows can be appended as they are.
 */
const head =
  '# A plan\n\n| # | title | seconds | seen | words on screen | heard | still |\n|---|---|---|---|---|---|---|\n';
const parse = (rows: string) => parseStoryboardBoard(Buffer.from(head + rows));

test('a plan is read row by row', () => {
  // An empty or "None." cell gives way to its neighbour: the first row shows "gulls" from the
  // heard column, the second takes "music" as its description because nothing is seen. "or none"
  // is kept as words. The time in the title wins over the seconds column. Arrays must match in
  // length, so "More | text" after the blank line may not become a third frame.
  expect(
    parse(
      '| 1 | The queue (0:02) | 0 to 2 | cars \\| dots | None. | gulls | boards/stills/a.png |\n| 7 | The gate | 2 to 5 | | or none | music | none |\n\nMore | text',
    ),
  ).toMatchObject({
    numbers: ['01', '07'],
    board: {
      frames: [
        {
          title: 'The queue',
          timing: '0:02',
          words: 'gulls',
          description: 'cars | dots',
          still: 'boards/stills/a.png',
          act: '',
        },
        { title: 'The gate', timing: '2 to 5', words: 'or none', description: 'music', still: null },
      ],
    },
  });
});

// The byte 0xff never occurs in UTF-8, so that source is no text whatever its rows say.
test.each([
  { why: 'no rows', source: Buffer.from(head) },
  { why: 'no title', source: Buffer.from(`${head}| 1 | | | cars | | | none |`) },
  { why: 'a still elsewhere', source: Buffer.from(`${head}| 1 | a | | | | | ../a.png |`) },
  { why: 'no text', source: Buffer.concat([Buffer.from(`${head}| 1 | a | | | | | |`), Buffer.from([0xff])]) },
  { why: 'endless words', source: Buffer.from(`${head}| 1 | a | | ${'x'.repeat(4001)} | | | |`) },
])('$why: no page could show it', ({ source }) => {
  expect(parseStoryboardBoard(source)).toBeNull();
});

test('a board travels only with the plan that it was made of, and all its stills', async () => {
  const project = mkdtempSync(join(tmpdir(), 'boards-'));
  onTestFinished(() => rmSync(project, { recursive: true }));
  const [board, source, still] = ['boards/storyboard.json', 'boards/storyboard.md', 'boards/a.png'];
  const write = (path: string, text: string) => writeFileSync(join(project, path), text);
  // Reads the disk anew on each call, and throws unless all four files are there.
  const files = () =>
    ['index.html', board, source, still].map((path) => {
      const text = readFileSync(join(project, path));
      return { path, sha256: contentHash(text), size: text.length };
    });
  expect(await writeStoryboardBoard(project)).toBe(false);
  mkdirSync(join(project, 'boards'));
  write('index.html', 'film');
  write(source, `${head}| 1 | The queue | | | | | ${still} |`);
  // The plan names a still that is not on the disk yet.
  expect([await writeStoryboardBoard(project), existsSync(join(project, board))]).toEqual([false, false]);
  write(still, 'picture');
  expect([await writeStoryboardBoard(project), await boardMatchesManifest(project, files())]).toEqual([true, true]);
  // Leaves out the still, which is last in the list.
  expect(await boardMatchesManifest(project, files().slice(0, 3))).toBe(false);
  // The board on the disk is now that of the old plan: the source's hash agrees with the list, the
  // board's does not.
  write(source, `${head}| 1 | The jam | | | | | ${still} |`);
  expect(await boardMatchesManifest(project, files())).toBe(false);
  rmSync(join(project, source));
  // A link is no plan, even where its target can be read; the board written earlier has to go.
  symlinkSync(join(project, still), join(project, source));
  expect([await writeStoryboardBoard(project), existsSync(join(project, board))]).toEqual([false, false]);
});
