/*
 * Covers quotes, chapter rules, show notes, transcript pages and saved chapters. The quote and
 * chapter tables run on values in memory, while the later tests share one temporary project
 * folder, in which each test that needs an episode first writes its own with write. The helper
 * talk makes words at predictable seconds, so the times expected below can be counted off by hand.
 * The notes test goes through saving, a shift of the cut and the loss of a word, and its steps
 * depend on their order.
 */
import type { EpisodeRows } from '@vantora/studio-contracts/podcast/episode.ts';
import { turnWrites } from '@vantora/studio-server/files/turnWrites.ts';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { records } from '../projectPaths.ts';
import { checkChapters } from './checkTexts.ts';
import { findQuote } from './findQuote.ts';
import { readShowNotes, saveShowNotes } from './showNotes.ts';
import { saveChapters } from './saveChapters.ts';
import { episodeTranscriptPage } from './transcriptPage.ts';

const names = ['Ada', 'Ola'];
/** A word each second, by whoever has the word; "…" is a pause of four. */
function talk(...turns: [seat: number, said: string][]): EpisodeRows['words'] {
  // The clock runs on across turns, so a later speaker starts where the one before stopped and no
  // two words of one call overlap.
  let at = 0;
  return turns.flatMap(([seat, said]) =>
    said.split(' ').flatMap((text) => {
      // A word takes one second and lasts 0.8 of it. "One two … … three" moves the clock to 1, 2,
      // 6, 10 and 11, so "three" starts at 10. The pauses themselves give no word.
      at += text === '…' ? 4 : 1;
      const index = at - 1;
      return text === '…' ? [] : [{ text, seat, start: index, end: index + 0.8, src: 'a.m4a', index, id: `w${index}` }];
    }),
  );
}

/**
 * Ada speaks from 0 to 5, Ola from 6 to 9 and Ada again from 10. Her own silence is over 4 s,
 * which makes two segments of her words.
 */
const words = talk([0, 'We left at dawn. Everybody slept.'], [1, 'We left at noon,'], [0, 'no, at dawn, I said.']);
test.each([
  {
    why: 'from one to another',
    ask: { startQuote: 'Everybody slept', endQuote: 'no at dawn' },
    finds: /^Everybody slept\. We left at noon, no, at dawn,$/,
  },
  {
    why: 'one speaker’s',
    ask: { startQuote: 'we left', endQuote: 'noon', speaker: 'ola' },
    finds: /^We left at noon,$/,
  },
  {
    why: 'the second of two',
    ask: { startQuote: 'we left', endQuote: 'noon', occurrence: 2 },
    finds: /^We left at noon,$/,
  },
  {
    why: 'said twice',
    ask: { startQuote: 'we left', endQuote: 'dawn' },
    finds: /^"we left" is said 2 times; say which with occurrence \(1 is the first\)\. .* 0 s \(Ada/,
  },
  {
    why: 'never said',
    ask: { startQuote: 'we left at dusk', endQuote: 'dusk' },
    finds: /^Nobody says "we left at dusk"\. The nearest words are at 0 s/,
  },
  {
    why: 'an end before its start',
    ask: { startQuote: 'noon', endQuote: 'slept' },
    finds: /^Nobody says "slept" after "noon" at 9 s\./,
  },
  {
    why: 'a third that is not there',
    ask: { startQuote: 'we left', endQuote: 'dawn', occurrence: 3 },
    finds: /there is no occurrence 3/,
  },
  { why: 'nothing', ask: { startQuote: '…', endQuote: 'x' }, finds: /at least one word/ },
])('a quote: $why', ({ ask, finds }) => {
  // Either the text found or the message of the refusal ends up here, so one pattern per row can
  // test both outcomes.
  let found;
  try {
    found = findQuote(words, ask, names).text;
  } catch (failure) {
    found = (failure as Error).message;
  }
  expect(found).toMatch(finds);
});

const chapters = (...times: number[]) => times.map((time) => ({ time, title: 'Part' }));
// In the first row 9.6 is rounded to 10 before the gap is measured, so it passes and comes back as
// 10. In the third, a chapter exactly at the end of the 60 s counts as outside.
test.each([
  { times: [0, 9.6, 30], says: null },
  { times: [0, 20, 10], says: 'Chapter 3 is -10 s after the one before; at least 10, in order.' },
  { times: [0, 20, 60], says: 'Chapter 3 is at 60 s, outside the 60 s episode.' },
  { times: [1, 20, 40], says: 'The first chapter must be at 0.' },
  { times: [0, 20], says: 'Give 3 to 30 chapters (YouTube shows none with fewer than 3).' },
])('chapters at $times', ({ says, times }) => {
  const check = () => checkChapters(chapters(...times), 60);
  if (says) expect(check).toThrow(says);
  else expect(check().map(({ time }) => time)).toEqual([0, 10, 30]);
});

let project: string;
/**
 * The defaults describe an uncut episode of 60 s, and a test overrides only what it is about. Each
 * call replaces the whole record.
 */
const write = (rows: Partial<EpisodeRows>) =>
  writeFile(
    join(project, records.episode),
    JSON.stringify({ schema: 1, rows: [], shift: 0, duration: 60, keep: [{ start: 0, end: 60 }], ...rows }),
  );
beforeAll(async () => {
  project = await mkdtemp(join(tmpdir(), 'notes-'));
  // Writing a file does not create its folder, so this one is made before the tests write to the
  // project.
  await mkdir(join(project, 'analysis'));
});
afterAll(() => rm(project, { recursive: true }));

test('notes move with the words that their chapters begin with, and are stale without them', async () => {
  const said = talk([0, Array.from({ length: 50 }, (_, at) => `word${at}`).join(' ')]);
  await write({ words: said });
  // This quote begins with the word at 20 s, the same word that the second chapter is tied to.
  const quotes = [{ text: 'word20 word21' }];
  const notes = { title: 'Boats', summary: 'Two of them.', chapters: chapters(0, 20, 40), quotes };
  expect(await saveShowNotes(project, notes, { names, writes: turnWrites })).toMatchObject({ chapters: 3, quotes: 1 });
  expect(await readShowNotes(project)).toMatchObject({ stale: false, quotes: [{ speaker: 'Ada', time: 20 }] });

  // The first five words are gone and the rest play 5 s earlier, so the chapters at 20 and 40 move
  // to 15 and 35. The first stays at 0 although its own word was cut.
  const later = said.slice(5).map((word) => ({ ...word, start: word.start - 5, end: word.end - 5 }));
  await write({ words: later, keep: [{ start: 5, end: 60 }], duration: 55 });
  expect(await readShowNotes(project)).toMatchObject({
    stale: false,
    chapters: [{ time: 0 }, { time: 15 }, { time: 35 }],
  });
  // Without w20 the second chapter has no word to follow. The kept span changes too, so the saved
  // times are no longer taken as they are, and the stale answer shows them as saved: 20, not 15.
  await write({ words: later.filter(({ id }) => id !== 'w20'), keep: [{ start: 5, end: 59 }], duration: 54 });
  expect(await readShowNotes(project)).toMatchObject({ stale: true, chapters: [{ time: 0 }, { time: 20 }, {}] });
});

test('a transcript is read in turns; a word that begins where it ends is left out', async () => {
  // The words start at 0, 1, 10, 11 and 12. "five" begins exactly at the end that is asked for,
  // and so is left out.
  await write({ words: talk([0, 'One two … … three'], [1, 'four five']) });
  const page = await episodeTranscriptPage(project, { to: 12 }, names);
  expect(page).toMatchObject({ nextFrom: null, edited: false });
  expect(page.turns.map(({ speaker, text }) => `${speaker}: ${text}`)).toEqual([
    'Ada: One two',
    'Ada: three',
    'Ola: four',
  ]);

  // The second speaker is moved by half a second, so the words of the two alternate once sorted.
  // Each must still come out as one whole turn.
  const [one, other] = [talk([0, 'We left at dawn.']), talk([1, 'No, at noon.'])].map((words, seat) =>
    words.map((word) => ({ ...word, start: word.start + seat / 2, end: word.end + seat / 2 })),
  );
  await write({ words: [...one!, ...other!].toSorted((a, b) => a.start - b.start) });
  const both = await episodeTranscriptPage(project, {}, names);
  expect(both.turns.map(({ text }) => text)).toEqual(['We left at dawn.', 'No, at noon.']);
});

test('a title that no description takes is refused with its number', async () => {
  const parts = { length: 60, writes: turnWrites };
  // The first title has a tab and outer blanks, which are cleaned away, so the refusal has to name
  // chapter 2.
  const titled = chapters(0, 20, 40).map((chapter, at) => ({ ...chapter, title: at === 1 ? 'A < B' : ' A\tB ' }));
  await expect(saveChapters(project, titled, parts)).rejects.toThrow('The chapter 2 title has < or >');
  expect(await saveChapters(project, chapters(0, 20, 40), parts)).toEqual({ saved: records.chapters, chapters: 3 });
});
