/*
 * Pins the estimate of how long a script is spoken and the grounds on which a presenter is
 * refused. Both functions are pure, so the rows are plain inputs with their results and no service
 * is needed.
 */
import { expect, test } from 'vitest';
import { avatarRefusal, scriptSeconds } from './avatarWish.ts';

// The longest of several estimates counts: nine Japanese characters are one word (0.5 s) but 9 / 3
// = 3 s. Pauses are added before rounding up: 1 + 1.5 becomes 3.
test.each([
  { why: 'two words of ten letters', script: 'Hello world', speed: 1, seconds: 1 },
  { why: 'a faster voice never shortens it', script: 'Hello world', speed: 2, seconds: 1 },
  { why: 'a slower one does lengthen it', script: 'Hello world', speed: 0.5, seconds: 2 },
  { why: 'a pause counts', script: 'Hello <break time="1500ms"/> world', speed: 1, seconds: 3 },
  { why: 'writing without blanks', script: '今日はいい天気です', speed: 1, seconds: 3 },
  { why: 'a pause alone says nothing', script: '<break time="2s"/>', speed: 1, seconds: undefined },
])('a script is spoken for so long: $why', ({ script, seconds, speed }) =>
  expect(scriptSeconds(script, speed)).toBe(seconds),
);

/**
 * The row that expects no refusal needs a named avatar, since a missing one is refused last.
 */
const who = { avatar_group_id: 'a' };
test.each([
  { wish: { ...who, engine: 'zentrik-orrery-6' }, on: false, refused: "Orrery 6 isn't on yet" },
  { wish: { ...who, enhance: { style: 'auto' as const } }, on: false, refused: "Orrery 6 isn't on yet" },
  { wish: { ...who, motion_prompt: 'nods' }, on: true, refused: 'need an Orrery 6 engine' },
  { wish: { ...who, engine: 'zentrik-orrery-6', resolution: '720p' }, on: true, refused: 'renders at 1080p' },
  { wish: { ...who, engine: 'orrery_5', resolution: '720p' }, on: true, refused: null },
  { wish: { ...who, enhance: { style: 'auto' as const } }, on: true, refused: 'enhance needs an Orrery 6 engine' },
  { wish: {}, on: true, refused: 'Name the avatar' },
])('a presenter is refused before anything is paid: $refused', ({ on, refused, wish }) => {
  const answer = avatarRefusal(wish, on);
  // A wrong null fails either way: a missing refusal gives null against true, and an unexpected
  // one gives true against null, because every text includes ''.
  expect(answer === null ? null : answer.includes(refused ?? '')).toBe(refused === null ? null : true);
});
