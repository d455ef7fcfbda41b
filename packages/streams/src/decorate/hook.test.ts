/*
 * Checks how an answer is read, without asking any agent.
 */
import { expect, test } from 'vitest';
import { readHook } from './hook.ts';

test('a hook is found in whatever a model writes around it, and one that is too long is none', () => {
  // 99 characters once trimmed, over the 70 allowed.
  const long = 'word '.repeat(20);
  expect(readHook('Sure! {"hook": "“He  sails”", "punchline": null} Enjoy')).toEqual({
    hook: 'He sails',
    punchline: null,
  });
  expect(readHook(JSON.stringify({ hook: long, punchline: 'no way' }))).toEqual({ hook: null, punchline: 'no way' });
  // Braces alone do not make it JSON.
  expect(readHook('I cannot do {that}.')).toEqual({ hook: null, punchline: null });
});
