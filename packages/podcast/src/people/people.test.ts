/*
 * Checks how people get their names, seats and caption looks: from introductions, from the
 * cameras' levels, from a person's answer and from the likeness of voices. The inputs are small
 * and made up so that each expected value can be worked out by hand. The case with ten voices
 * works in a temporary folder, which is removed when it ends; the others run in memory.
 */
import type { CameraRecord } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { noLabels } from './nameCameras.ts';
import { answerVoices, offCameraNames } from './answerVoices.ts';
import { voiceSeats } from './cameraVoices.ts';
import { introductionsIn } from './introductions.ts';
import { readVoices, unsureStretches } from './linkVoices.ts';
import { captionLooks } from './captionLooks.ts';
import { seatWords } from './seatWords.ts';

/**
 * The start of a word is its place in the text, not a real time.
 */
const say = (text: string) => text.split(' ').map((word, start) => ({ text: word, start }));

// The last row has the phrases but no name: “cold” and “it” are lower case, and “Jon” and “Never”
// begin a sentence. In the second, “boat” is lower case and ends the name.
test.each([
  ['Hello, my name is Ingrid Holm. And my guest is Jon.', ['Ingrid Holm', 'Jon']],
  ['I’m Ingrid, and this is Jon Dahl’s boat.', ['Ingrid', 'Jon Dahl']],
  ['I am cold. This is it. Jon said: I am. Never again.', []],
])('who is introduced in “%s”', (text, names) => {
  expect(introductionsIn(say(text)).map(({ name }) => name)).toEqual(names);
});

test('the voice that a camera hears best takes it, and the other one what is left', () => {
  // A hundred levels at a hop of 0.1: five seconds at the first level, then five at the second, in
  // step with the two turns below.
  const level = (first: number, second: number) => [
    ...Array<number>(50).fill(first),
    ...Array<number>(50).fill(second),
  ];
  const sounds = [
    { camera: 'A', start: 0, hop: 0.1, levels: level(-10, -30) },
    { camera: 'B', start: 0, hop: 0.1, levels: level(-20, -28) },
  ];
  const turns = [
    { seat: 0, start: 0, end: 5 },
    { seat: 1, start: 5, end: 10 },
  ];
  const faceSeats = new Map([
    ['A', 1],
    ['B', 0],
  ]);
  // Camera A has a median of -20 over both turns and hears voice 0 at -10, a rise of 10; B rises
  // from -24 to -20, only 4. So voice 0 takes A and its face seat 1. Voice 1 rises nowhere and
  // gets the free seat 0.
  expect([...voiceSeats({ sounds, wide: null, turns, everyone: turns, faceSeats })]).toEqual([
    [0, 1],
    [1, 0],
  ]);
});

test('people off camera keep the look of their words when they are named in another order', () => {
  // Only the number of voices counts for the answer, so plain numbers do.
  const known = { key: 'k', voices: [1, 2, 3] };
  const labels = {
    ...noLabels(),
    captionColors: { 1: 'sky' },
    voices: { key: 'k', seats: [0, 1], offCamera: ['Eva'] },
  };
  const offCamera = offCameraNames([' Ben ', 'Eva'], 1);
  answerVoices(labels, { seats: [0, null, 2], offCamera, onCamera: 1, wasOnCamera: 1, known });
  // Eva moves from seat 1 to 2 and takes sky with her. Ben is new at seat 1 and gets amber, the
  // first colour not in use.
  expect(labels).toMatchObject({ captionColors: { 1: 'amber', 2: 'sky' }, voices: { seats: [0, null, 2] } });
  const answer = (seats: unknown) => () =>
    answerVoices(labels, { seats, offCamera, onCamera: 1, wasOnCamera: 1, known });
  // One person on camera and two off make seats 0 to 2, so 3 is refused. The message counts from
  // one and calls it 4.
  expect(answer([0, 1, 3])).toThrow('There is no seat 4 here.');
  expect(answer([0])).toThrow('Say for each voice');
  expect(() => offCameraNames(['  '], 1)).toThrow('Someone off camera needs a name.');
  expect(() => offCameraNames(['x'], 8)).toThrow('At most 8 people can be named.');
});

test('a voice is unsure when it is nearly as much like somebody else; one that is like nobody is new', () => {
  // Twenty words of 0.9 seconds are 18 seconds, well over the 8 that a stretch needs, so only the
  // likeness decides.
  const words = Array.from({ length: 20 }, (_, at) => ({
    text: 'a',
    start: at,
    end: at + 0.9,
    chunk: 1,
    speaker: 'x',
  }));
  const unsure = (best: number, second: number | null) => unsureStretches(words, { '1:x': [best, second] }).length;
  // In turn: like nobody, below 0.6, only 0.1 ahead of the second, and 0.7 ahead of it.
  expect([unsure(0.3, null), unsure(0.5, null), unsure(0.9, 0.8), unsure(0.9, 0.2)]).toEqual([0, 1, 1, 0]);
});

test('voices beyond the eighth have no seat; nobody is asked whose they are once the cameras tell them apart', async () => {
  const project = await mkdtemp(join(tmpdir(), 'voices-'));
  onTestFinished(() => rm(project, { recursive: true }));
  const cameras = { analysis: { session: { duration: 100, audio: [] } } } as unknown as CameraRecord;
  // Ten voices with ten words each. That is 9 seconds of speech for every one, just over the 8
  // below which a voice is not listed.
  const words = Array.from({ length: 100 }, (_, at) => ({
    ...{ text: 'a', start: at, end: at + 0.9 },
    speaker: `voice ${Math.floor(at / 10)}`,
  }));
  const seat = (sounds: Parameters<typeof seatWords>[1]['sounds']) =>
    seatWords(project, { cameras, words, sounds, voiceOf: async () => null });
  const { seating, words: seated } = await seat([]);
  expect(seating).toMatchObject({ by: 'one-mix', voices: 10 });
  // Eight seats are given out; the words of the two voices left over have null.
  expect(new Set(seated.map((word) => word.seat))).toEqual(new Set([0, 1, 2, 3, 4, 5, 6, 7, null]));
  // The voices without a seat are listed too, so a person can still say whose they are.
  expect((await readVoices(project, cameras))?.voices).toHaveLength(10);

  // Camera A is loud for the first 50 seconds and B for the last 50, over the same 100 seconds as
  // the words.
  const levels = (loud: boolean) => Array.from({ length: 1000 }, (_, at) => (at < 500 === loud ? -10 : -30));
  const sounds = ['A', 'B'].map((camera) => ({ camera, start: 0, hop: 0.1, levels: levels(camera === 'A') }));
  expect((await seat(sounds)).seating).toEqual({ by: 'cameras' });
  // The first seating left ten voices in this same folder, so null shows that the second one put
  // an end to the question.
  expect(await readVoices(project, cameras)).toBeNull();
});

test('words of which nobody knows who says them have the look of the episode beside those of a speaker', () => {
  const labels = { ...noLabels(), captionColors: { 1: 'amber' } };
  const looks = captionLooks(labels, [{ seat: 1 }, { seat: 0 }, { seat: null }, { seat: 1 }]);
  // Words without a seat count as seat -1 and sort first. They share a group with seat 0, which
  // has no look of its own either.
  expect(looks.map(({ seats }) => seats)).toEqual([[-1, 0], [1]]);
});

test('colours are those that the style of each speaker reads on', () => {
  const captionPick = { style: 'clean', text: '#ffe14d' };
  const labels = { ...noLabels(), captionPick, captionStyles: { 1: 'soft', 2: 'soft' }, captionColors: { 2: 'amber' } };
  // Seat 0 has the episode's style and so its text colour. Seat 1 has another style, and that
  // colour is dropped. Seat 2 has a colour of its own, given in the shade that belongs to its
  // style.
  expect(captionLooks(labels, [{ seat: 0 }, { seat: 1 }, { seat: 2 }])).toEqual([
    { seats: [0], style: 'clean', colors: { text: '#ffe14d' } },
    { seats: [1], style: 'soft', colors: {} },
    { seats: [2], style: 'soft', colors: { highlight: '#8a5a00' } },
  ]);
});
