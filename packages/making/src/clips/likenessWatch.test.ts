import type { LookAt } from '@vantora/footage/faces/face.ts';
import { expect, test } from 'vitest';
import { watchLikeness } from './likenessWatch.ts';

const { signal } = new AbortController();
const face = (h: number, ...embedding: number[]) => ({ x: 0, y: 0, w: h, h, embedding });
const photo = face(200, 1, 0);

test.each([
  { why: 'themselves', seen: async () => [face(100, 1, 0)], resets: false, told: '' },
  { why: 'turned away', seen: async () => [], resets: false, told: '' },
  {
    why: 'too small',
    seen: async () => [face(20, 1, 0)],
    resets: true,
    told: /^The face was under 12% .* in 1 piece.*again/,
  },
  {
    why: 'somebody else by now',
    seen: async () => [face(100, 0, 1)],
    resets: true,
    told: /^1 piece\(s\) started again/,
  },
  {
    why: 'not to be looked at',
    seen: async () => Promise.reject(new Error('No memory')),
    resets: false,
    told: /^The likeness check failed on a piece \(No memory\)/,
  },
])('whoever is $why in a piece: the next begins with the photos: $resets', async ({ resets, seen, told }) => {
  const lookAt: LookAt = async (file) => ({
    size: { width: 640, height: 360 },
    faces: file === 'me.jpg' ? [photo] : await seen(),
  });
  const watch = watchLikeness(lookAt, ['me.jpg'], signal);
  await watch.measure('piece.mp4', 10);
  expect([watch.resetNext(), watch.resetNext()]).toEqual([resets, false]);
  expect(watch.report()).toEqual(typeof told === 'string' ? told : expect.stringMatching(told));
});
