import { expect, test } from 'vitest';
import { introductionsIn } from './introductions.ts';

const say = (text: string) => text.split(' ').map((word, start) => ({ text: word, start }));

test.each([
  ['Hello, my name is Ingrid Holm. And my guest is Jon.', ['Ingrid Holm', 'Jon']],
  ['I’m Ingrid, and this is Jon Dahl’s boat.', ['Ingrid', 'Jon Dahl']],
  ['I am cold. This is it. Jon said: I am. Never again.', []],
])('who is introduced in “%s”', (text, names) => {
  expect(introductionsIn(say(text)).map(({ name }) => name)).toEqual(names);
});
