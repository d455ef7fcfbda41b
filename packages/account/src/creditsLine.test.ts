/*
 * Each reading waits in `answers` until the test resolves it, so a balance can come after the wait
 * or after a change of account.
 */
import { expect, test } from 'vitest';

import { createCreditsLine } from './creditsLine.ts';

test('a slow balance holds no request up, serves the next one, and never crosses accounts', async () => {
  const answers: ((left: number) => void)[] = [];
  const credits = createCreditsLine(() => new Promise((answer) => answers.push(answer)));
  expect(await credits.line()).toBeNull();
  credits.account(true);
  expect(await Promise.all([credits.line(5), credits.line(5)])).toEqual([null, null]);
  // Both lines joined the reading that signing in had begun.
  expect(answers).toHaveLength(1);
  answers[0]!(0);
  expect(await credits.line()).toContain('has 0 credits left');

  credits.account(true); // somebody else
  credits.account(false);
  // This reading belongs to the account before, so its 700 is dropped.
  answers[1]!(700);
  expect(await credits.line()).toBeNull();
});
