/*
 * Runs the transcript code against a service that `openHouse` starts and recordings that `speak`
 * makes once for the whole run, then checks rows, words, the copies beside recordings and what was
 * charged. `openProject` builds a temporary project whose store, queue, corrections and pages
 * share the same parts, so a test can change something through one and read it through another.
 * Transcribing goes on in the background after a scan, which is why tests wait with `until` before
 * they read. The service and its ledger outlive a single test, so costs are compared as
 * differences.
 */
import type { TranscriptRow } from '@vantora/studio-contracts/words/transcriptList.ts';
import { createMediaFacts } from '@vantora/studio-server/media/mediaFacts.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { cp, mkdir, mkdtemp, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { openHouse } from '../../../dev/service/house.ts';
import { speak, spelled } from '../../../dev/speech/speak.ts';
import { type Correction, correctWords, createCorrections } from './corrections.ts';
import { keepHeardWords } from './heardWords.ts';
import { createKnownWords } from './knownWords.ts';
import { createPageTranscripts } from './pageTranscripts.ts';
import { createRecordingHashes } from './recordingHashes.ts';
import { recogniseSpeech } from './speech/recogniseSpeech.ts';
import { speechFailure } from './speech/speechService.ts';
import { createMusicTest } from './sound/musicTest.ts';
import { createSpeechMedia, markNotSpeech } from './speechMedia.ts';
import { createTranscripts } from './transcripts.ts';
import { createTranscriptStore } from './transcriptStore.ts';

let house: Awaited<ReturnType<typeof openHouse>>;
let recordings: string;
/** Goes with the run: what is found out is kept some seconds later, when the test that asked has ended. */
let kept: string;
beforeAll(async () => {
  kept = await mkdtemp(join(tmpdir(), 'vna-kept-'));
  house = await openHouse();
  recordings = await mkdtemp(join(tmpdir(), 'vna-recordings-'));
  // The first test reads this back as the number words from one to eight, four of them with seat 0
  // and four with seat 1.
  await speak(join(recordings, 'talk.mp4'), '1-4 _1 ^5-8');
  await speak(join(recordings, 'talk.wav'), '9 8 7');
  await speak(join(recordings, 'silence.wav'), '', { seconds: 1 });
});
afterAll(async () => {
  await house.close();
  await rm(recordings, { recursive: true });
});

const route = '/v3/audio/transcriptions';
/**
 * Tells the service how to treat a request for a transcription. It must be placed before the scan
 * or redo that sends the request.
 */
const order = (what: object) =>
  fetch(`${house.address}/dev/orders`, { method: 'POST', body: JSON.stringify({ path: route, ...what }) });
/**
 * The ledger grows over the whole run, so a test takes this number first and subtracts it at the
 * end.
 */
const charges = async () => ((await (await fetch(`${house.address}/dev/ledger`)).json()) as unknown[]).length;

/** A project with copies of recordings, in an app that has the service, or none. */
async function openProject(names: string[], { hasService = true } = {}) {
  const project = await mkdtemp(join(tmpdir(), 'vna-words-'));
  onTestFinished(() => rm(project, { recursive: true }));
  await mkdir(join(project, 'assets'));
  const add = (from: string, to = from) => cp(join(recordings, from), join(project, 'assets', to));
  for (const name of names) await add(name);
  // The functions below read this object when they are called, so a test can switch `on` or `held`
  // after the project has been built.
  const is = { on: true, held: false };
  const store = createTranscriptStore();
  const hashOf = createRecordingHashes(join(kept, 'hashes.json'));
  const isMusic = createMusicTest(join(kept, 'music.json'));
  const speech = createSpeechMedia({ hashOf, media: createMediaFacts(), isMusic });
  // One store and one `hashOf` for all that is built from these: words written by a correction are
  // then what the pages and the next scan find.
  const parts = { store, hashOf, speech, isHeld: () => is.held };
  const transcripts = createTranscripts({
    ...parts,
    isAutomatic: async () => is.on,
    // Without a service the failure is an answer, not a throw, as it is with the real recogniser.
    // The subtitle test sees it as `no-engine`.
    recognise: async (file, how) =>
      hasService ? recogniseSpeech(file, { address: house.address, token: house.token() }, how) : speechFailure('key'),
    onChange: () => {},
  });
  const pages = createPageTranscripts({ ...parts, transcripts, isOn: async () => is.on });
  const row = async (name: string) => (await pages.list(project)).find(({ src }) => src === `assets/${name}`);
  return {
    project,
    is,
    add,
    speech,
    transcripts,
    corrections: createCorrections({ ...parts, transcripts }),
    known: createKnownWords({ ...parts, tell: transcripts.tell }),
    pages,
    row,
    said: async (name: string) =>
      (await pages.words(project, `assets/${name}`))?.words.map(({ text }) => text).join(' '),
    /** The recording's row, once it is as it is expected to be. */
    until: (name: string, state: Partial<TranscriptRow>) => expect.poll(() => row(name)).toMatchObject(state),
    // A copy that does not exist reads as the text `null`, so tests can compare with null and need
    // not catch an error.
    sidecar: async (stem: string) =>
      JSON.parse(await readFile(join(project, `assets/${stem}.transcript.json`), 'utf8').catch(() => 'null')) as {
        audio: string;
        words: { text: string; seat: number }[];
      } | null,
  };
}
/**
 * Both ends count: `names(2, 8)` has 8 - 2 + 1 = 7 words.
 */
const names = (first: number, last: number) =>
  Array.from({ length: last - first + 1 }, (_, at) => spelled(first + at)).join(' ');

test('a recording is written down once, with its speakers, and keeps its words under another name', async () => {
  const { project, row, said, sidecar, transcripts, until } = await openProject(['talk.mp4']);
  const before = await charges();
  await transcripts.scan(project);
  await until('talk.mp4', { state: 'ready', provenance: 'generated', detectedLanguage: 'en' });
  expect(await said('talk.mp4')).toBe(names(1, 8));
  expect((await sidecar('talk'))!.words.map(({ seat }) => seat)).toEqual([0, 0, 0, 0, 1, 1, 1, 1]);

  // The bytes stay the same and so does their hash, so the second scan finds the record under the
  // new name. It only moves the copy, which is why the whole test costs one charge.
  await rename(join(project, 'assets/talk.mp4'), join(project, 'assets/interview.mp4'));
  await transcripts.scan(project);
  expect(await row('interview.mp4')).toMatchObject({ state: 'ready' });
  expect([await sidecar('talk'), (await sidecar('interview'))?.audio]).toEqual([null, 'assets/interview.mp4']);
  expect((await charges()) - before).toBe(1);
});

test('words that the app knows cost nothing; those of a mix go to the files that it was made of, with their speakers', async () => {
  const { known, pages, project, row, said, sidecar, transcripts } = await openProject(['talk.wav', 'talk.mp4']);
  const before = await charges();
  const word = (text: string, start: number, speaker: string) => ({ text, start, end: start + 0.5, speaker });
  // An empty list keeps nothing and answers null; the next call has words and answers the path of
  // the copy.
  expect(await known.keep(project, 'assets/talk.wav', [])).toBeNull();
  expect(await known.keep(project, 'assets/talk.wav', [word('Ahoy', 0, 'a')])).toBe('assets/talk.transcript.json');
  expect([(await sidecar('talk'))?.audio, (await row('talk.wav'))?.provenance]).toEqual([
    'assets/talk.wav',
    'generated',
  ]);

  // Times here are those of the mix. The clip covers its seconds 10 to 15, so `Hello` at 1 falls
  // outside, and `you` at 11.2 lies 11.2 - 10 = 1.2 s into the clip.
  const heard = [word('Hello', 1, 'x'), word('you', 11.2, 'x')].map((one, at) => ({ ...one, id: `w${at}`, seat: 0 }));
  const clips = [{ src: 'assets/talk.mp4', start: 10, duration: 5 }];
  await known.shareOut(project, { words: heard, clips });
  const words = async () => (await pages.words(project, 'assets/talk.mp4'))?.words;
  expect(await words()).toEqual([{ id: 'w1', text: 'you', start: 1.2, end: 1.7, speaker: 'x', seat: 0 }]);
  // Sharing out again does not replace text that is already kept: `you` stays although `other` is
  // offered, and only the seat moves from 0 to 1.
  await known.shareOut(project, { words: heard.map((one) => ({ ...one, text: 'other', seat: 1 })), clips });
  expect(await words()).toMatchObject([{ text: 'you', seat: 1 }]);
  // Both recordings have words by now, so this scan has nothing to send and the ledger must not
  // have grown.
  await transcripts.scan(project);
  expect([await said('talk.wav'), (await charges()) - before]).toEqual(['Ahoy', 0]);
});

test('music is written down only when somebody asks for it', async () => {
  const { project, row, transcripts, until } = await openProject(['talk.wav']);
  await cp('dev/films/launch/assets/morning.m4a', join(project, 'assets/morning.m4a'));
  const before = await charges();
  await transcripts.scan(project);
  await until('talk.wav', { state: 'ready' });
  // The one charge is for `talk.wav`. The music has no words and was not sent.
  expect([await row('morning.m4a'), (await charges()) - before]).toEqual([
    expect.objectContaining({ state: 'none', readable: false }),
    1,
  ]);
  // The music test is consulted by the scan alone, so a direct request goes through. No words come
  // of it, hence `silent`.
  await transcripts.readOnce(project, 'assets/morning.m4a');
  await until('morning.m4a', { state: 'ready', silent: true });
});

// `how`, `seconds` and `status` go to the service as they stand, while `ends` is matched in part,
// so a row names only the members that matter to it. The first three must recover without help and
// be paid once, also where the answer was dropped after the work was done. The last two end in a
// failure and must cost nothing.
test.each<{ why: string; how: string; seconds?: number; status?: number; costs: number; ends: Partial<TranscriptRow> }>(
  [
    { why: 'busy, then free', how: 'busy', seconds: 0.1, ends: { state: 'ready' }, costs: 1 },
    { why: 'down for a moment', how: 'refuse', status: 503, ends: { state: 'ready' }, costs: 1 },
    { why: 'an answer that was lost is paid once', how: 'drop', ends: { state: 'ready' }, costs: 1 },
    { why: 'nobody signed in', how: 'refuse', status: 401, ends: { code: 'no-engine', cause: 'key' }, costs: 0 },
    { why: 'no credit left', how: 'refuse', status: 402, ends: { cause: 'limit' }, costs: 0 },
  ],
)('the service: $why', async ({ costs, ends, why: _why, ...what }) => {
  const { project, transcripts, until } = await openProject(['talk.wav']);
  const before = await charges();
  await order(what);
  await transcripts.scan(project);
  await until('talk.wav', ends);
  expect((await charges()) - before).toBe(costs);
});

test('words that could not be made anew are tried again from where that is told, in the language that was asked for', async () => {
  const { pages, project, transcripts, until } = await openProject(['talk.wav']);
  await transcripts.scan(project);
  await until('talk.wav', { state: 'ready' });
  // Placed only after the first words are ready, so that the refusal meets the redo and not the
  // first transcription.
  await order({ how: 'refuse', status: 402 });
  await pages.redo(project, 'assets/talk.wav', { language: 'de' });
  // A failed redo leaves the earlier words in place: the row tells of the failure and is still
  // `readable`.
  await until('talk.wav', { state: 'unavailable', cause: 'limit', readable: true });
  // No language is given here, yet the result must be German: the choice of the failed redo has to
  // be remembered.
  await pages.readAgain(project, 'assets/talk.wav');
  await until('talk.wav', { state: 'ready', rewrittenWith: { language: 'de' } });
});

test('recordings whose names differ in their ending alone keep each other’s words', async () => {
  const { add, project, said, sidecar, transcripts, until } = await openProject(['talk.mp4']);
  await transcripts.scan(project);
  await until('talk.mp4', { state: 'ready' });
  // `talk.mp4` and `talk.wav` would both have `talk.transcript.json` as their copy. The silent one
  // comes second and must not take the place of the eight words.
  await add('silence.wav', 'talk.wav');
  await transcripts.scan(project);
  await until('talk.wav', { state: 'ready', silent: true });
  expect([(await sidecar('talk'))?.audio, await said('talk.mp4')]).toEqual(['assets/talk.mp4', names(1, 8)]);
});

test('a job waits while its project is moved, and is not lost', async () => {
  const { is, project, transcripts, until } = await openProject(['talk.wav']);
  is.held = true;
  await transcripts.scan(project);
  await until('talk.wav', { state: 'queued' });
  // Nothing is scanned or asked for after this, so the queue has to notice by itself that the
  // project is free.
  is.held = false;
  await until('talk.wav', { state: 'ready' });
});

test('without a service a subtitle file gives the words, also in place of others', async () => {
  const { project, pages, said, transcripts, until } = await openProject(['talk.wav'], { hasService: false });
  await transcripts.scan(project);
  await until('talk.wav', { state: 'unavailable', code: 'no-engine' });
  // Puts a file into the project and reports it as new, which is what hands its words over; no
  // scan is involved.
  const drop = async (name: string, text: string) => {
    await writeFile(join(project, name), text);
    await transcripts.takeWords(project, [name]);
  };
  // The name has nothing in common with the recording, but `talk.wav` is the only one there. Tags,
  // line ends of two characters and a cue of two lines must all come down to three plain words.
  await drop('subtitles.srt', '1\r\n00:00:00,000 --> 00:00:01,100\r\n<i>Nine</i> eight\r\nseven\r\n');
  await until('talk.wav', { state: 'ready' });
  expect(await said('talk.wav')).toBe('Nine eight seven');
  // This one is named after the recording and replaces words that are there already. The earlier
  // ones are kept, as the undo below shows.
  await drop('talk.en.vtt', 'WEBVTT\n\n00:00.000 --> 00:01.000\n<v Ada>Other words');
  expect(await said('talk.wav')).toBe('Other words');
  expect(await pages.undoRewrite(project, 'assets/talk.wav')).toEqual({ kind: 'done' });
  expect(await said('talk.wav')).toBe('Nine eight seven');
});

test('nothing is sent by itself while it is off, and music never; who asks for words gets them', async () => {
  const { is, pages, project, row, transcripts, until } = await openProject(['talk.mp4', 'talk.wav']);
  is.on = false;
  // The mark belongs to the content, so it is set by the hash of the bytes and not by the path.
  await markNotSpeech(project, contentHash(await readFile(join(project, 'assets/talk.wav'))));
  await transcripts.scan(project);
  expect(await row('talk.mp4')).toMatchObject({ state: 'none' });
  expect(await row('talk.wav')).toMatchObject({ state: 'unavailable', code: 'no-words' });
  // There are no words to make anew yet, so a redo is turned down, whereas `transcribe` makes the
  // first ones although the automatic setting is off.
  expect(await pages.redo(project, 'assets/talk.mp4', { language: 'en' })).toMatchObject({ kind: 'unavailable' });
  const heard = await transcripts.transcribe(project, 'assets/talk.mp4', { signal: new AbortController().signal });
  expect(heard).toMatchObject({ words: { length: 8 } });
  await until('talk.mp4', { state: 'ready' });
});

test('a stretch is corrected, and only what nobody has touched is heard anew', async () => {
  const { project, corrections, pages, row, said, transcripts, until } = await openProject(['talk.mp4']);
  const src = 'assets/talk.mp4';
  // Before there is a transcript a correction must fail and leave everything as it was.
  await expect(corrections.correct(project, src, { from: 0, to: 1, text: 'a' })).rejects.toThrow(
    'talk.mp4 has no transcript to correct yet: transcribe it first. Nothing was changed.',
  );
  await transcripts.scan(project);
  await until('talk.mp4', { state: 'ready' });
  // Words heard anew are trimmed, and the record still counts as `generated`, since nobody has
  // edited it by hand.
  await corrections.keepRange(project, src, { from: 0, to: 0.35, words: [{ word: ' won ', start: -0.1, end: 0.3 }] });
  expect(await row('talk.mp4')).toMatchObject({ provenance: 'generated', rewrittenWith: { language: 'auto' } });

  expect(await corrections.correct(project, src, { from: 0.4, to: 1.1, text: 'to free' })).toEqual({
    replaced: 2,
    words: 2,
  });
  expect(await said('talk.mp4')).toBe(`won to free ${names(4, 8)}`);
  expect(await row('talk.mp4')).toMatchObject({ provenance: 'edited' });
  // This range ends at 0.35 and does not touch the corrected one from 0.4 to 1.1. Even so, `won`
  // stays, because the transcript counts as edited by now.
  await corrections.keepRange(project, src, { from: 0, to: 0.35, words: [{ word: 'one', start: 0, end: 0.3 }] });
  expect(await said('talk.mp4')).toMatch(/^won/);
  // One step back takes away the correction and leaves `won`, so the attempt before it has left no
  // step of its own.
  await pages.undoRewrite(project, src);
  expect(await said('talk.mp4')).toBe(`won ${names(2, 8)}`);
});

const stored = [
  { id: 'w0', text: 'so', start: 1, end: 2.2, speaker: 'a', seat: 1 },
  { id: 'w1', text: 'then', start: 3, end: 3.5 },
];
// In the first row 11 letters share 2.2 - 1 = 1.2 s, about 0.109 s for each letter, with spaces
// not counted. `one` and `two` get 0.327 s each and `three` gets 0.545 s, which ends exactly at
// 2.2. The last two rows stand on either side of the tolerance: an end 0.04 s past the range is
// taken, one 0.06 s past it is refused.
test.each<{ why: string; asked: Correction; words?: [string, number, number][]; refused?: string }>([
  {
    why: 'letters share the time',
    asked: { from: 1, to: 2.2, text: 'one two three' },
    words: [
      ['one', 1, 1.327],
      ['two', 1.327, 1.655],
      ['three', 1.655, 2.2],
      ['then', 3, 3.5],
    ],
  },
  {
    why: 'no words',
    asked: { from: 1, to: 2, text: '  ' },
    refused: 'Give the words to put there. Nothing was changed.',
  },
  {
    why: 'a little outside',
    asked: { from: 1, to: 2, words: [{ text: 'a', start: 1, end: 2.04 }] },
    words: [
      ['a', 1, 2.04],
      ['then', 3, 3.5],
    ],
  },
  {
    why: 'too far outside',
    asked: { from: 1, to: 2, words: [{ text: 'a', start: 1, end: 2.06 }] },
    refused: 'Every word must lie between 1 and 2 s. Nothing was changed.',
  },
])('a correction: $why', ({ asked, refused, words }) => {
  if (refused) return expect(() => correctWords(stored, asked)).toThrow(refused);
  const { words: now } = correctWords(stored, asked);
  // Shared time gives endless fractions such as 1 + 1.2 * 3 / 11, so times are compared to the
  // millisecond.
  expect(
    now.map(({ text, start, end }) => [text, Math.round(start * 1000) / 1000, Math.round(end * 1000) / 1000]),
  ).toEqual(words);
  // New words must not take an id that a remaining word has, here `w1` of `then`.
  expect(new Set(now.map(({ id }) => id)).size).toBe(now.length);
});

test('an agent gets a few words and the file that holds the others', async () => {
  const { project } = await openProject([]);
  const text = names(1, 60);
  // One word a second, so the last of the 60 starts at 59, which is also its index in the file
  // read below.
  const words = text.split(' ').map((word, at) => ({ word, start: at, end: at + 0.5, speaker: 'a' }));
  const answer = { model: 'm', language: 'en', segments: [{ text, words }] };
  const asked = { project, file: 'assets/talk.take2.mp4' };
  // The name has two dots, and only the last ending may give way: the words go to
  // `talk.take2.heard.json`.
  expect(await keepHeardWords(answer, asked)).toMatchObject({
    model: 'm',
    wordCount: 60,
    preview: expect.stringMatching(/^one .* forty …$/),
    wordsFile: 'assets/talk.take2.heard.json',
  });
  const kept = JSON.parse(await readFile(join(project, 'assets/talk.take2.heard.json'), 'utf8')) as object;
  expect(kept).toMatchObject({
    audio: 'assets/talk.take2.mp4',
    language: 'en',
    words: { 59: { text: 'sixty', start: 59 } },
  });
  // Whoever asks for full detail or a range, or names a file outside the project, gets the very
  // same answer object back. `toBe` checks for identity and not only for equal content.
  for (const how of [{ detail: 'full' as const }, { range: { from: 0, to: 1 } }, { file: '../talk.mp4' }])
    expect(await keepHeardWords(answer, { ...asked, ...how })).toBe(answer);
});
