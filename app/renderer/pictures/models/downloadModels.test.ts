import { expect, test } from 'vitest';
import { downloadImageModels, useModelDownload } from './downloadModels.ts';

type Progress = { id: string; received: number; total: number };

function source() {
  const hearers: ((progress: Progress) => void)[] = [];
  // Does nothing until `ensureModels` is called, which puts that promise's `resolve` here.
  let end: (ready: boolean) => void = () => undefined;
  return {
    tell: (id: string, received: number) => hearers.forEach((hear) => hear({ id, received, total: 0 })),
    // Wrapped, so that `end` is looked up at the call and not when the object is made.
    end: (ready: boolean) => end(ready),
    image: {
      ensureModels: () => new Promise<boolean>((resolve) => (end = resolve)),
      onModelProgress: (hear: (progress: Progress) => void) => {
        hearers.push(hear);
        return () => void hearers.splice(hearers.indexOf(hear), 1);
      },
    },
  };
}

test('each model counts with its latest figure, and only the newest download speaks', async () => {
  const status = { models: { a: 500, b: 100 }, runtimeBytes: 50 };
  const [first, second] = [source(), source()];
  const one = downloadImageModels(status, ['a'], first.image);
  for (const [id, received] of [
    ['a', 100],
    ['a', 250],
    ['b', 70],
    ['runtime', 20],
  ] as const)
    first.tell(id, received);
  // 250 replaces 100 for 'a', the runtime adds 20, and 'b' was not asked for: 270 of 500 + 50.
  expect(useModelDownload.getState()).toEqual({ at: 'downloading', ids: ['a'], received: 270, total: 550 });
  const other = downloadImageModels(status, ['b'], second.image);
  first.tell('a', 500);
  first.end(true);
  // It ended as ready, yet a later download had taken its place.
  expect(await one).toBe(false);
  expect(useModelDownload.getState()).toMatchObject({ at: 'downloading', ids: ['b'], received: 0 });
  second.end(true);
  expect(await other).toBe(true);
  expect(useModelDownload.getState()).toEqual({ at: 'idle' });
});
