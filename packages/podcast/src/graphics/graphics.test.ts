/*
 * Checks what is accepted in a list of graphics, how a new list is merged with the stored one, how
 * the record is read and written back, and which files a graphic may name. The first half works on
 * one invented transcript of 22 words and needs no disk. The second half shares a temporary
 * project folder that is filled before the tests and removed after them. Cases expect the complete
 * list of problems, so a surplus complaint fails as much as a lacking one.
 */
import type { Graphic } from '@vantora/studio-contracts/podcast/graphics.ts';
import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { pictureProblem, portedProblems } from './checkFiles.ts';
import { checkGraphics } from './checkGraphics.ts';
import type { CutWord } from './cutWords.ts';
import { records } from '../projectPaths.ts';
import { graphicsText, readGraphics } from './graphicsRecord.ts';
import { mergeGraphics } from './mergeGraphics.ts';
import { numbersSaid } from './saidWords.ts';

/** A word each second: "we" is "w0", said from 0 to 0.8. */
const spoken = (text: string): CutWord[] =>
  text.split(' ').map((word, at) => ({ id: `w${at}`, text: word, start: at, end: at + 0.8 }));

/**
 * The ids used below count from here: "twenty five" is w2 and w3, "Norway" w6, "Spain" w8, "12"
 * w13 and "again" w14. A word put in or taken out shifts the ids after it and breaks those cases.
 */
const words = spoken(
  'We grew twenty five percent, in Norway and Spain. Then it fell to 12 again, which nobody had seen coming at all.',
);
/**
 * By default the graphic is tied to w0 to w4, which is 0 to 4.8 s.
 */
const graphic = (change: object): Graphic =>
  ({
    id: 'a',
    kind: 'title',
    from: 'w0',
    to: 'w4',
    text: 'we grew',
    source: { drawn: {} },
    status: 'proposed',
    ...change,
  }) as Graphic;
/**
 * Reaches to w8 so that "Norway" and "Spain" count as said between its words.
 */
const list = (...items: string[]) => graphic({ kind: 'list', to: 'w8', items });
/**
 * With a word each second, the number of words is also the length of the cut in seconds.
 */
const others = { catalog: ['lower-third'], duration: words.length, people: ['Ada Berg', 'Ola'] };

// Times follow from the word ids. In the case of words behind a person, the name ends with w4 at
// 4.8 s and the large words begin with w5 at 5 s: 0.2 s apart where 1.2 s are asked for. In the
// case before it a title and a name share the same words and are still accepted.
test.each<{ why: string; entries: unknown[]; says: RegExp[] }>([
  { why: 'a title in words that are said', entries: [graphic({})], says: [] },
  {
    why: 'what has no id is named by its place',
    entries: [graphic({}), graphic({ id: 'b', from: 'w13', to: 'w14', text: '12 again' }), { kind: 'title' }],
    says: [/^entry 3 of the list: its id must be/],
  },
  { why: 'what was removed is not reported', entries: [{ id: 'a', kind: 'nothing', removed: true }], says: [] },
  {
    why: 'words that a later cut took away, and nothing else of it',
    entries: [graphic({ to: 'w99', source: {} })],
    says: [/^a: its words are not in the cut; tie it to words that are$/],
  },
  {
    why: 'two sources',
    entries: [graphic({ source: { drawn: {}, matte: {} } })],
    says: [/has drawn and matte as its source/],
  },
  {
    why: 'a name that nobody has',
    entries: [graphic({ kind: 'name', text: 'Eva' })],
    says: [/"Eva" is not .* use one of Ada Berg, Ola$/],
  },
  { why: 'a name in other letters', entries: [graphic({ kind: 'name', text: 'ada  berg' })], says: [] },
  {
    why: 'five lines',
    entries: [list('we', 'grew', 'in', 'Norway', 'Spain')],
    says: [/a list has 2 to 4 items, not 5/],
  },
  {
    why: 'a line of six words',
    entries: [list('grew', 'we grew twenty five percent in')],
    says: [/"we grew twenty five percent in" has 6 words/],
  },
  { why: 'a number in digits that is said in words', entries: [graphic({ text: 'grew 25%' })], says: [] },
  {
    why: 'two words that nobody says',
    entries: [graphic({ text: 'we shrank fast' })],
    says: [/"shrank", "fast" are not said/],
  },
  {
    why: 'figures are heard',
    entries: [graphic({ kind: 'chart', to: 'w13', figures: [25, 12, 13].map((value) => ({ label: '', value })) })],
    says: [/^a: 13 is not said between its words; use figures/],
  },
  {
    why: 'places are apart',
    entries: [graphic({}), graphic({ id: 'b', kind: 'name', text: 'Ola' })],
    says: [],
  },
  {
    why: 'words behind a person leave no room for others, until the others have gone',
    entries: [
      graphic({ id: 'b', kind: 'behind', from: 'w5', to: 'w6', text: 'Norway', source: { matte: {} } }),
      graphic({ kind: 'name', text: 'Ola' }),
    ],
    says: [/^b: overlaps a in the whole picture; leave 1.2 s after a's words or move one$/],
  },
  {
    why: 'an unknown item',
    entries: [graphic({ source: { catalog: { item: 'x' } } })],
    says: [/"x" is not a catalog item/],
  },
  {
    why: 'parts that nothing can be drawn from, though its kind has no need of them',
    entries: [
      graphic({ label: 5 }),
      graphic({ id: 'b', items: 'grew' }),
      graphic({ id: 'c', kind: 'broll', source: { picture: { path: 5 } } }),
    ],
    says: [/^a: its label must be a string/, /^b: its items must be/, /^c: the path of its picture must be a string/],
  },
])('checks: $why', ({ entries, says }) => {
  // Patterns are matched one to one and in order; an empty `says` demands that there is no problem
  // at all.
  expect(checkGraphics(entries, words, others)).toEqual(says.map((sentence) => expect.stringMatching(sentence)));
});

// "and" ends a number, so "two hundred and five" gives 200 and 5, while "three million two hundred
// thousand" adds up to 3,200,000. A spoken zero yields nothing.
test.each([
  { said: 'twenty five', numbers: [25] },
  { said: 'two hundred and five', numbers: [200, 5] },
  { said: 'four zero', numbers: [4] },
  { said: '12', numbers: [12] },
  { said: 'three million two hundred thousand', numbers: [3_200_000] },
])('"$said" says $numbers', ({ said, numbers }) => {
  expect([...numbersSaid(said.split(' '))]).toEqual(numbers);
});

test('what an agent sends again stays approved until a word of it changes; removals outlive a new list', () => {
  const approved = graphic({ status: 'approved', frame: 3, why: '' });
  const stored = [approved, graphic({ id: 'gone', removed: true })];
  // An agent does not send the picture number, so it is taken out here; the merge has to bring it
  // back from the stored entry.
  const { frame: _, ...sent } = approved;
  // Unchanged words keep the approval, and the removed graphic stays in the list although it was
  // not sent.
  expect(mergeGraphics(stored, [sent])).toEqual(stored);
  // The changed text costs the approval but not the number.
  expect(mergeGraphics(stored, [{ ...sent, text: 'we' }])).toMatchObject([
    { status: 'proposed', frame: 3 },
    { id: 'gone' },
  ]);
  // With nothing stored, neither an approval nor a removal that the agent claims for itself is
  // taken over.
  expect(mergeGraphics([], [{ ...sent, status: 'approved', removed: true }])).toEqual([
    { ...sent, status: 'proposed' },
  ]);
});

test('nothing in an agent’s list names a file that only the build makes, and null is nothing', () => {
  // `file` and `of` sit inside the source that the agent sends; what must be left of it is an
  // empty `matte`.
  const source = { matte: { file: '../../secret.webm', of: 'a.mp4 0.000+2.000' }, drawn: null };
  const [merged] = mergeGraphics([], [{ ...graphic({}), label: null, source }]);
  // `toEqual` treats a key that is undefined like one that is absent, so this does not tell a
  // dropped `label` from an undefined one.
  expect(merged).toEqual({ ...graphic({}), why: '', source: { matte: {} } });
  expect(mergeGraphics([], [{ id: 'a' }])).toMatchObject([{ source: {} }]);
});

/**
 * Assigned in `beforeAll`, so it can be used inside tests but not in the tables of `test.each`,
 * which are built earlier.
 */
let project: string;
beforeAll(async () => {
  project = await mkdtemp(join(tmpdir(), 'graphics-'));
  await mkdir(join(project, 'assets'));
  await mkdir(join(project, 'analysis'));
  await mkdir(join(project, 'compositions/graphics'), { recursive: true });
  // A path through this link looks as if it lay in `assets` but leads out of the project, which a
  // check of the text alone would not notice.
  await symlink(tmpdir(), join(project, 'assets/out'));
  // The clip starts at 1 s, so it ends at 3 s for "right" and at 10 s for "long". "wrong" gets the
  // id "right" on purpose, along with a duration that is no number, and must earn both complaints.
  const page = (id: string, seconds: string) =>
    `<template><div data-composition-id="${id}"><p data-start="1" data-duration="${seconds}"></p></div></template>`;
  await writeFile(join(project, 'compositions/graphics/right.html'), page('right', '2'));
  await writeFile(join(project, 'compositions/graphics/wrong.html'), page('right', 'two'));
  await writeFile(join(project, 'compositions/graphics/long.html'), page('long', '9'));
});
// Removes the link itself and not the temporary folder it points to.
afterAll(() => rm(project, { recursive: true }));

test('a list of a later version is read as far as it is known, and keeps the rest', async () => {
  const { source: _, ...bare } = graphic({});
  const later = { id: 'b', kind: 'hologram' };
  // The register and the accent are both unreadable, and `stage` is absent. None of this may cost
  // the list its graphics.
  const text = { schema: 1, register: 'frantic', accent: 'red;}', items: [bare, later] };
  await writeFile(join(project, records.graphics), JSON.stringify(text));
  const list = await readGraphics(project);
  expect(list).toEqual({ schema: 1, stage: 'proposed', items: [{ ...bare, source: {} }], others: [later] });
  // The unknown entry goes back into `items`, after the known one, so that writing the list does
  // not lose it.
  expect(JSON.parse(graphicsText(list!))).toMatchObject({ items: [{ id: 'a' }, later] });
});

test.each([
  { path: 'assets/new/house.jpg', says: null },
  { path: 'assets/../house.jpg', says: /no leading/ },
  { path: 'media/house.jpg', says: /assets folder$/ },
  { path: 'assets/out/house.jpg', says: /not a link out of it$/ },
])('a picture at $path', async ({ path, says }) => {
  // Neither the folder `assets/new` nor the picture exists, and still there is no problem: this
  // check is about where the path leads.
  const problem = await pictureProblem(project, path);
  if (says) expect(problem).toMatch(says);
  else expect(problem).toBeNull();
});

test.each([
  { name: 'right', says: [] },
  { name: 'wrong', says: [/data-composition-id="wrong"/, /"two" is not a number/] },
  { name: 'long', says: [/a clip in it ends at 10 s, past the graphic's 4 s/] },
  { name: 'missing', says: [/cannot be read \(ENOENT\)/] },
])('a ported page: $name', async ({ name, says }) => {
  // 4 is the length of the graphic in seconds, against which the end of each clip is held.
  const problems = await portedProblems(project, `compositions/graphics/${name}.html`, 4);
  expect(problems).toEqual(says.map((sentence) => expect.stringMatching(sentence)));
});
