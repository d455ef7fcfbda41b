/*
 * Runs two overlapping restyles of one colour against a fake link, which holds the colour and
 * answers a request with the value before it. After the restore or keep steps of a case, the
 * colour left must be the one expected.
 */
import { expect, test } from 'vitest';
import { restyleLive } from './restyleLive.ts';

test.each([
  { why: 'the older one going changes nothing', steps: ['a'], shows: 'b' },
  { why: 'the newer one going shows the older', steps: ['b'], shows: 'a' },
  { why: 'no hovered value sticks', steps: ['a', 'b'], shows: 'own' },
  { why: 'nor the other way round', steps: ['b', 'a'], shows: 'own' },
  { why: 'what was saved is what comes back', steps: ['keep a', 'b', 'a'], shows: 'a' },
])('two restyles of one property: $why', async ({ steps, shows }) => {
  let color = 'own';
  const request = async (_name: string, { styles }: { styles: [string, string][] }) => {
    const before = { styles: [['color', color]] };
    color = styles[0]![1];
    return { applied: true, before };
  };
  const link = { request } as never;
  const restyles = new Map(['a', 'b'].map((value) => [value, restyleLive(link, 'h', { styles: { color: value } })]));
  for (const step of steps) restyles.get(step.at(-1)!)![step.startsWith('keep') ? 'keep' : 'restore']();
  // Restore and keep hand back no promise, so one turn of the event loop lets their awaited
  // requests finish first.
  await new Promise(setImmediate);
  expect(color).toBe(shows);
});
