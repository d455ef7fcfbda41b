import type { PageInput } from '@vantora/shell/types.ts';
import { expect, test } from 'vitest';
import { createFreshPresses } from './freshPresses.ts';

// The limit is 120000 ms, so 119000 still counts and 121000 does not. A key that repeats while
// held is no press.
test.each([
  { input: { type: 'mouseDown', button: 'left' }, laterMs: 119_000, fresh: true },
  { input: { type: 'mouseDown', button: 'left' }, laterMs: 121_000, fresh: false },
  { input: { type: 'rawKeyDown', key: 'Enter', repeat: true }, laterMs: 0, fresh: false },
])('one press pays for one send while it is fresh: $input after $laterMs ms', ({ fresh, input, laterMs }) => {
  // The clock is a plain variable, so two minutes pass without waiting.
  let now = 0;
  const presses = createFreshPresses(() => now);
  presses.hear(input as PageInput);
  now += laterMs;
  expect([presses.take(), presses.take()]).toEqual([fresh, false]);
});
