/*
 * Checks editing by words from the small parts up to whole calls of an agent. The first tests feed
 * made-up sound levels and word times to the search for a cut's edges and to the matching. The
 * later ones share one transcript of four words and one film of four seconds that plays it, and
 * the tests that write do so in a folder of their own. Within the agent's test the calls build on
 * each other: each starts from the page that the one before has left.
 */
import type { FilmTexts } from '@vantora/core/words/openFilm.ts';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { withThreshold } from '../sound/levelBins.ts';
import { createAgentEdits } from './agentEdits.ts';
import { matchPause, matchWords } from './matchStretch.ts';
import { refineCut, searchLimits } from './refineCut.ts';
import { nameSpeaker, readSpeakerHints } from './speakerHints.ts';
import { checkProposals } from './checkProposals.ts';
import { readProposals, tabEditPrompt } from './tabEdits.ts';
import { createWordEdits } from './wordEdits.ts';
import { createWordThread } from './wordThread.ts';

/** Loud all along but for these seconds. */
const levels = (...quiet: [from: number, to: number][]) =>
  withThreshold(
    Float32Array.from({ length: 1000 }, (_, bin) =>
      quiet.some(([from, to]) => bin * 0.005 >= from && bin * 0.005 < to) ? 0.0005 : 0.5,
    ),
  );
/**
 * Wide enough not to matter: with a reach of 0.22 the edges of the cut 2-3 can only move between
 * 1.78 and 3.22.
 */
const free = { before: 0, after: 5 };
const asked = { from: 2, to: 3, reach: 0.22, hasTone: false };

// `is` holds the edges and the two fades. Quiet at 1.85-1.95 is within reach of 2, so the start
// moves to 1.94; quiet that ends at 1.6 is 0.4 away and changes nothing. In the last row the quiet
// is near enough, but the limit of 3 forbids it.
test.each([
  { why: 'a quiet moment before it is taken', quiet: [[1.85, 1.95]], limits: free, is: '1.94-3.00 0.01 0.03' },
  { why: 'what is quiet further off is not reached', quiet: [[1.5, 1.6]], limits: free, is: '2.00-3.00 0.03 0.03' },
  {
    why: 'no cut reaches into the next word',
    quiet: [[3.1, 3.2]],
    limits: { before: 2, after: 3 },
    is: '2.00-3.00 0.03 0.03',
  },
] as const)('$why', ({ quiet, limits, is }) => {
  // The quiet at 4-4.9 is in each row and too far from the end at 3 to draw it there.
  const cut = refineCut(levels(...(quiet as unknown as [number, number][]), [4, 4.9]), asked, limits);
  expect(`${cut.from.toFixed(2)}-${cut.to.toFixed(2)} ${cut.sound.fades.join(' ')}`).toBe(is);
});

test('the search ends at the words beside a cut, and at what is left of its clip', () => {
  const words = [
    { start: 1, end: 1.7 },
    { start: 3.2, end: 4 },
  ];
  expect(searchLimits(asked, words, [])).toEqual({ before: 1.7, after: 3.2 });
  // These words run slightly into the cut, by 0.0004 and 0.01 s. The limits are then the cut's own
  // edges, never inside it.
  const meeting = [
    { start: 1.6, end: 2.0004 },
    { start: 2.99, end: 3.4 },
  ];
  expect(searchLimits(asked, meeting, []), 'they may meet it').toEqual({ before: 2, after: 3 });
  // The clip begins 0.02 s before the cut, later than the word's end at 1.7, and the limit
  // expected is the cut's own start.
  const { before } = searchLimits(asked, words, [{ from: 1.98, playsTo: 9, rate: 1 }]);
  expect(before).toBe(2);
});

/**
 * Words start at 0, 1, 2 and 3 and last 0.6 s, which leaves a silence of 0.4 s after each of the
 * first three. The times in the tests below follow from this.
 */
const said = ['So', 'um,', 'we', 'went'].map((text, at) => ({
  id: `${at}`,
  text,
  start: at,
  end: at + 0.6,
  speaker: 'A',
}));

// With a room of 0.2, the silence 0.6-1 keeps 0.1 at either side and loses 0.7-0.9. Without a
// room, its 0.4 s are no longer than what stays by default, hence 'short'.
test.each([
  {
    why: 'words are found in their own spelling',
    found: matchWords(said, { from: 1.05, to: 2.5, text: 'UM we' }),
    is: { from: 1, to: 2.6, text: 'um, we' },
  },
  { why: 'other words are not there', found: matchWords(said, { from: 1, to: 1.6, text: 'uh' }), is: null },
  { why: 'half a word is none', found: matchWords(said, { from: 1.3, to: 2.6, text: 'um we' }), is: null },
  {
    why: 'some of a pause stays',
    found: matchPause(said, { from: 0.6, to: 1, room: 0.2 }),
    is: { from: 0.7, to: 0.9, text: 'pause' },
  },
  { why: 'a pause no longer than that is short', found: matchPause(said, { from: 0.6, to: 1 }), is: 'short' },
  { why: 'a pause has no word in it', found: matchPause(said, { from: 0.6, to: 2 }), is: 'spoken' },
])('$why', ({ found, is }) => expect(found).toEqual(is));

/**
 * One clip plays the recording from 0 to 4, so all four words are in the film.
 */
const film: FilmTexts = {
  html: '<div data-composition-id="f" data-duration="4"><audio id="a" src="a.wav" data-start="0" data-duration="4"></audio></div>',
  files: {},
};

test('a model is told what the person does, and only words that are in the film are taken from it', () => {
  const stretch = { src: 'a.wav', from: 1, to: 1.6, text: 'um' };
  const script = [{ src: 'a.wav', words: [['So', 0, 0.6, true] as [string, number, number, boolean]] }];
  const prompt = tabEditPrompt({ script, history: [], accepted: [stretch], kept: [], pauseFloor: 1, candidates: [] });
  expect(prompt.split('\n').slice(1, 4)).toEqual([
    'a.wav: [So]@0-0.6',
    'Hand edits, newest last: none',
    'Accepted with Tab: a.wav 1-1.6 "um"',
  ]);
  // The JSON may have other text before it, and an answer without a list of edits counts as no
  // proposals.
  expect([readProposals('Here: {"edits":[1]}'), readProposals('{"edits":2}'), readProposals(undefined)]).toEqual([
    [1],
    [],
    [],
  ]);
  const check = (texts: FilmTexts, ...proposals: object[]) =>
    checkProposals({ texts, proposals, words: new Map([['a.wav', said]]) });
  const offered = { ...stretch, why: 'x'.repeat(120) };
  // The proposal comes back with the transcript's "um," and its reason shortened from 120 to 80
  // characters; "uh" is not in the transcript and is dropped.
  expect(check(film, offered, { ...stretch, text: 'uh' })).toEqual([{ ...stretch, text: 'um,', why: 'x'.repeat(80) }]);
  // A clip of one second ends where "um," starts, so the film no longer plays the word.
  expect(check({ ...film, html: film.html.replace(/4"><\/audio>/, '1"></audio>') }, stretch)).toEqual([]);
});

async function project() {
  const folder = await mkdtemp(join(tmpdir(), 'word-edits-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  await writeFile(join(folder, 'index.html'), film.html);
  return folder;
}

test('an agent cuts words that it names, puts back its own cuts whole, and is told what it got wrong', async () => {
  const folder = await project();
  const thread = createWordThread();
  onTestFinished(thread.end);
  const wordsOf = async (_: string, src: string) => (src === 'a.wav' ? said : []);
  // The levels fail on purpose: edits must also work for a recording whose sound cannot be read,
  // here with the cut right at the words.
  const edits = createWordEdits({ wordsOf, levelsOf: () => Promise.reject(new Error('no sound')), ask: thread.ask });
  const write = (at: string, files: { path: string; after: string | null }[]) =>
    Promise.all(files.map(({ path, after }) => writeFile(join(at, path), after!))).then(() => {});
  const agent = createAgentEdits({ edits, wordsOf, write });
  const words = { src: 'a.wav', from: 1, to: 2.6, text: 'um we' };
  // This silence is 0.4 s long, just what is to stay of a pause, so it is refused while the words
  // of the same call are cut.
  const pause = { src: 'a.wav', from: 2.6, to: 3, text: 'Pause' };

  expect(await agent.edit(folder, 'cut', [words, pause])).toMatchObject({
    card: 'Edited by words · 2 words cut',
    seconds: 1.6,
    refused: [{ text: 'pause', reason: expect.stringContaining('no longer than') }],
  });
  expect((await agent.edit(folder, 'cut', [words])).alreadyCut).toHaveLength(1);
  // Names "um" alone, but the cut spans 1-2.6, so both words come back and the film grows by 1.6
  // s.
  const back = await agent.edit(folder, 'restore', [{ ...words, to: 1.6, text: 'um' }]);
  expect([back.card, back.written[0]!.text, back.seconds]).toEqual([
    'Edited by words · 2 words put back',
    'um, we',
    -1.6,
  ]);
  expect((await agent.edit(folder, 'restore', [words])).refused![0]!.reason).toContain('still play in the film');
  // The second stretch finds its words cut by the first, which counts as cut already and not as
  // refused.
  const twice = await agent.edit(folder, 'cut', [words, words]);
  expect([twice.refused, twice.alreadyCut?.length]).toEqual([undefined, 1]);

  // Taken before the failing calls, to show that the good first stretch of a failed call is not
  // written either.
  const before = await readFile(join(folder, 'index.html'), 'utf8');
  await expect(agent.edit(folder, 'cut', [words, { ...words, text: 'uh we' }])).rejects.toThrow(
    /^stretch 2: a.wav "uh we" from 1 to 2.6 s is not what .* "um," 1-1.6, "we" 2-2.6/,
  );
  await expect(agent.edit(folder, 'cut', [{ ...words, src: 'b.wav' }])).rejects.toThrow('has no transcript');
  expect(await readFile(join(folder, 'index.html'), 'utf8')).toBe(before);
});

test('a speaker is named by their own words', async () => {
  const folder = await project();
  const name = (speaker: string, heard: string) =>
    nameSpeaker(folder, { src: 'a.wav', speaker, name: ' Quilla ', heard }, async () => said);
  // The name loses its blanks, and the words heard are found whatever their case. They are kept in
  // the transcript's spelling, with the start of "we" as their time.
  expect((await name('A', 'we WENT')).card).toBe('Suggested “Quilla” for A');
  expect(await readSpeakerHints(folder)).toEqual({ 'a.wav': { A: { name: 'Quilla', heard: 'we went', at: 2 } } });
  await expect(name('B', 'we')).rejects.toThrow('a.wav has no speaker "B" in its transcript (it has A).');
  await expect(name('A', 'they')).rejects.toThrow('A does not say "they"');
});
