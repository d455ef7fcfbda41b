/*
 * Three purchases start together, two of them under one key, and the ledger must give those two
 * one answer and count two charges.
 */
import { expect, test } from 'vitest';
import { createLedger } from './ledger.ts';

test('the same key is charged once, also while the first is still being made', async () => {
  const ledger = createLedger();
  let made = 0;
  const buy = async (key: string) =>
    ledger.buy({ key, accountId: 'ada', item: '/v3/videos', usd: 2 }, async () => ({ id: ++made }));

  expect(await Promise.all([buy('a'), buy('a'), buy('b')])).toEqual([{ id: 1 }, { id: 1 }, { id: 2 }]);
  expect(ledger.spentBy('ada')).toBe(4);
});
