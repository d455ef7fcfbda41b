import { expect, test } from 'vitest';
import { noLabels } from './nameCameras.ts';
import { answerVoices, offCameraNames } from './answerVoices.ts';
import { voiceSeats } from './cameraVoices.ts';
import { introductionsIn } from './introductions.ts';
import { unsureStretches } from './linkVoices.ts';

const say = (text: string) => text.split(' ').map((word, start) => ({ text: word, start }));

test.each([
  ['Hello, my name is Ingrid Holm. And my guest is Jon.', ['Ingrid Holm', 'Jon']],
  ['I’m Ingrid, and this is Jon Dahl’s boat.', ['Ingrid', 'Jon Dahl']],
  ['I am cold. This is it. Jon said: I am. Never again.', []],
])('who is introduced in “%s”', (text, names) => {
  expect(introductionsIn(say(text)).map(({ name }) => name)).toEqual(names);
});

test('the voice that a camera hears best takes it, and the other one what is left', () => {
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
  expect([...voiceSeats({ sounds, wide: null, turns, everyone: turns, faceSeats })]).toEqual([
    [0, 1],
    [1, 0],
  ]);
});

test('people off camera keep the look of their words when they are named in another order', () => {
  const known = { key: 'k', voices: [1, 2, 3] };
  const labels = {
    ...noLabels(),
    captionColors: { 1: 'sky' },
    voices: { key: 'k', seats: [0, 1], offCamera: ['Eva'] },
  };
  const offCamera = offCameraNames([' Ben ', 'Eva'], 1);
  answerVoices(labels, { seats: [0, null, 2], offCamera, onCamera: 1, wasOnCamera: 1, known });
  expect(labels).toMatchObject({ captionColors: { 1: 'amber', 2: 'sky' }, voices: { seats: [0, null, 2] } });
  const answer = (seats: unknown) => () =>
    answerVoices(labels, { seats, offCamera, onCamera: 1, wasOnCamera: 1, known });
  expect(answer([0, 1, 3])).toThrow('There is no seat 4 here.');
  expect(answer([0])).toThrow('Say for each voice');
  expect(() => offCameraNames(['  '], 1)).toThrow('Someone off camera needs a name.');
  expect(() => offCameraNames(['x'], 8)).toThrow('At most 8 people can be named.');
});

test('a voice is unsure when it is nearly as much like somebody else; one that is like nobody is new', () => {
  const words = Array.from({ length: 20 }, (_, at) => ({
    text: 'a',
    start: at,
    end: at + 0.9,
    chunk: 1,
    speaker: 'x',
  }));
  const unsure = (best: number, second: number | null) => unsureStretches(words, { '1:x': [best, second] }).length;
  expect([unsure(0.3, null), unsure(0.5, null), unsure(0.9, 0.8), unsure(0.9, 0.2)]).toEqual([0, 1, 1, 0]);
});
