/*
 * Builds every family from a proxy that returns itself for any property or call, so no real
 * service is needed to compare names.
 */
import { expect, test } from 'vitest';
import { buildRunFamilies, buildToolFamilies } from './toolFamilies.ts';

test('no two tools have one name: an agent takes none of them then', () => {
  const anything: never = new Proxy(() => undefined, { get: () => anything, apply: () => anything }) as never;
  const names = [...buildToolFamilies(anything), ...buildRunFamilies(anything)].flatMap(({ tools }) =>
    tools.map(({ name }) => name),
  );
  // Guards the comparison below, which empty lists would pass.
  expect(names.length).toBeGreaterThan(20);
  expect(names.toSorted()).toEqual([...new Set(names)].toSorted());
});
