/*
 * Feeds damaged orders to readListOrder and compares whole results, so an extra key that got
 * through would fail too.
 */
import { expect, test } from 'vitest';
import { readListOrder } from './homeList.ts';

test('an order that was damaged keeps what can be understood, and a project is in one folder', () => {
  const folders = [
    { id: 'a', name: 'Ferries', paths: ['/1', 7, '/2'], open: 'yes', pinned: true },
    { id: 'b', name: 'Kiln', paths: ['/2', '/3'], more: 1 },
    null,
    { id: 'c' },
  ];
  // '/2' stays with Ferries, which names it first, and open is dropped because 'yes' is not true.
  expect(readListOrder({ sort: { by: 'size', custom: '/1' }, folders })).toEqual({
    sort: { by: 'recent', custom: [] },
    folders: [
      { id: 'a', name: 'Ferries', paths: ['/1', '/2'], pinned: true },
      { id: 'b', name: 'Kiln', paths: ['/3'] },
    ],
  });
  expect([null, 'all', { folders }].map(readListOrder)).toEqual([undefined, undefined, undefined]);
});
