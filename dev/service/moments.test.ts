/*
 * Runs the library reader against a local house whose next answers are set through /dev/orders.
 * The reader meets a failure, an empty library, a mix of good and bad rows, and a failure after a
 * good reading.
 */
import { libraryMomentsReader } from '@vantora/tools/library/libraryMoments.ts';
import { afterAll, expect, test } from 'vitest';
import { openHouse } from './house.ts';

const house = await openHouse();
afterAll(() => house.close());

const order = (body: unknown, status = 200) =>
  fetch(`${house.address}/dev/orders`, {
    method: 'POST',
    body: JSON.stringify({ path: '/v1/inspirations/moments', how: 'refuse', status, body }),
  });
const row = { id: 'a', name: 'Dawn', role: 'opening', clip: 'a.webm', still: 'a.webp', author_handle: 'mara' };

test('the library’s rows are read one by one, and a failure does not pass for an empty library', async () => {
  const { address } = house;
  const read = libraryMomentsReader({ access: async () => house.access() });
  await order({}, 500);
  await expect(read()).rejects.toThrow("Couldn't load the videos.");
  await order({ base: address, moments: [] });
  // An empty result is not kept: the same reader finds the rows that are ordered next.
  expect(await read()).toEqual([]);

  // Row a loses its skill and its http link, b keeps both, and c loses a link whose host merely
  // begins with x.com. Row d is dropped for its script address, e for a role that plain objects
  // inherit as a property.
  const moments = [
    { ...row, format_skill: 'camera', x_url: 'http://x.com/mara/status/1' },
    { ...row, id: 'b', role: 'a-roll', format_skill: 'camera', source_url: 'https://x.com/mara/status/1' },
    { ...row, id: 'c', x_url: 'https://x.com.elsewhere.example/1' },
    { ...row, id: 'd', clip: 'javascript:alert(1)' },
    { ...row, id: 'e', role: 'constructor' },
  ];
  await order({ base: `${address}/library/`, moments });
  const found = await read();
  expect(found.map(({ formatSkill, id, x }) => [id, formatSkill, x?.url])).toEqual([
    ['a', undefined, undefined],
    ['b', 'camera', 'https://x.com/mara/status/1'],
    ['c', undefined, undefined],
  ]);
  expect(found[0]!.clip).toBe(`${address}/library/a.webm`);
  // What was found once is kept.
  await order({}, 500);
  expect(await read()).toBe(found);
});
