/*
 * Checks when `createKeyCards` adds a card and when repeated asking ends a run. The jobs never
 * finish by themselves, so the cancelling at the end comes from the cards.
 */
import { expect, test } from 'vitest';
import { createJobTable } from './jobTable.ts';
import { createKeyCards } from './keyCards.ts';

test('a project tells each need once, anew after a key was saved; a run that does not listen is stopped', () => {
  const table = createJobTable({ run: () => new Promise(() => undefined), log: { record() {}, clear() {} } });
  const add = (id: string, projectPath: string) =>
    table.enqueue({ id, projectPath, instruction: 'Make gulls', engine: 'claude' });
  const [first, second, other] = [add('a', '/film'), add('b', '/film'), add('c', '/other')];
  const cards = createKeyCards(table);
  const shown = [
    cards.show(undefined, 'key'),
    cards.show(first, 'key', { makes: 'picture', prompt: 'Gulls' }),
    cards.show(second, 'key'),
    cards.show(second, 'vna_usage'),
    cards.show(other, 'key'),
  ];
  // An undefined job gets no card. The second run shares `/film` with the first, where this need
  // is already told; another need or another project still gets its own.
  expect(shown).toEqual([false, true, false, true, true]);
  expect(table.find(first)?.log).toMatchObject([
    { kind: 'zentrikKey', need: 'key', makes: 'picture', prompt: 'Gulls' },
  ]);
  cards.forget();
  expect(cards.show(second, 'key')).toBe(true);
  // The next launch reads the same runs back.
  expect(createKeyCards(table).show(other, 'key')).toBe(true);

  // The first run asked once above; these 28 make 29, one short of the 30 that cancel it. `forget`
  // leaves that count alone.
  for (let refused = 1; refused < 29; refused++) cards.show(first, 'key');
  expect(table.find(first)?.status).toBe('running');
  cards.show(first, 'key');
  expect(table.find(first)).toMatchObject({ status: 'cancelled', failure: { kind: 'no-credit' } });
});
