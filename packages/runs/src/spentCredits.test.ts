/*
 * Checks that notes of purchases end up in a single credits entry, which keeps its place in the
 * log when other entries follow it.
 */
import { expect, test } from 'vitest';
import { createJobTable } from './jobTable.ts';
import { noteSpent } from './spentCredits.ts';

test('a request tells in one place what it has used, each order once', () => {
  const table = createJobTable({ run: () => new Promise(() => undefined), log: { record() {}, clear() {} } });
  const job = table.enqueue({ id: 'a', projectPath: '/film', instruction: 'Make gulls', engine: 'claude' });
  const [picture, clip] = [
    { id: 'p', what: 'Picture', credits: 40, files: ['assets/gull.png'] },
    { id: 'c', what: 'Clip', credits: 300 },
  ];
  noteSpent(table, job, picture);
  table.find(job)!.log.push({ kind: 'text', text: 'And now the clip.' });
  // The picture comes a second time and is passed over by its id, so the sum is 40 + 300 = 340,
  // not 380.
  for (const item of [clip, picture]) noteSpent(table, job, item);
  expect(table.find(job)!.log).toMatchObject([{ kind: 'credits', used: 340, paid: [picture, clip] }, { kind: 'text' }]);
});
