/*
 * Feeds the answer of `demoStep` back into it six times, which is one full round from the first
 * letter to an empty text.
 */
import { expect, test } from 'vitest';
import { demoStep } from './useTypingDemo.ts';

test('the demo types whole letters, sends, and begins again', () => {
  let state: Parameters<typeof demoStep>[1] = { beat: 'typing', typed: 0 };
  const seen = Array.from({ length: 6 }, () => {
    state = demoStep('a🎬b', state).next;
    return `${state.beat} ${state.typed}`;
  });
  expect(seen).toEqual(['typing 1', 'typing 3', 'typing 4', 'pressed 4', 'sent 4', 'typing 0']);
});
