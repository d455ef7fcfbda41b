/*
 * Checks that `readFrames` loses no bytes when a stream ends and is set flowing while no read is
 * pending.
 */
import { PassThrough } from 'node:stream';
import { setImmediate as nextTurn } from 'node:timers/promises';

import { expect, test } from 'vitest';

import { readFrames } from './readFrames.ts';

test('a slow reader gets the last frames too, though the output is set flowing when its program ends', async () => {
  const output = new PassThrough();
  const next = readFrames(output);
  const frame = Buffer.alloc(2);
  const read = async () => ((await next(frame)) ? String(frame) : undefined);
  output.write('aab');
  expect(await read()).toBe('aa');

  for (const piece of ['bc', 'cd', 'd']) output.write(piece);
  // The `b` left over from `aab` comes first, so the chunks make up `bb`, `cc` and `dd`.
  output.end().resume();
  await nextTurn();
  expect([await read(), await read(), await read(), await read()]).toEqual(['bb', 'cc', 'dd', undefined]);
});
