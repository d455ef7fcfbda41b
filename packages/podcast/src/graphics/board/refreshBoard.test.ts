/*
 * Runs refreshBoard three times on one temporary project, with a fake taker of stills, and reads
 * the page and the folder back from the disk. The runs build on each other: a first board, a
 * refresh that fails, and one that recovers.
 */
import type { Graphic } from '@vantora/studio-contracts/podcast/graphics.ts';
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Placed } from '../cutWords.ts';
import { boardPath, stillsFolder } from './boardPage.ts';
import { refreshBoard } from './refreshBoard.ts';

let project: string;
beforeAll(async () => {
  project = await mkdtemp(join(tmpdir(), 'board-'));
});
afterAll(() => rm(project, { recursive: true }));

const placed = (id: string, start: number): Placed => ({
  graphic: { id, kind: 'title', from: '', to: '', text: id, source: { drawn: {} }, status: 'proposed' } as Graphic,
  ...{ start, end: start + 2, words: [] },
});

test('only what has changed is taken anew; what could not be taken is not shown as it was, and is taken next time', async () => {
  const asked: number[] = [];
  // The count is noted before the fake fails, so a failed attempt shows up in asked too.
  const refresh = (changed: string[], fails = false) =>
    refreshBoard(
      project,
      {
        ...{ drawn: [placed('a', 0), placed('b', 10)], changed: new Set(changed), register: 'steady', duration: 20 },
        ...{ width: 16, height: 9, fromOf: () => undefined },
      },
      {
        change: async (_paths, work) => work(),
        async takeStills(_project, times) {
          asked.push(times.length);
          if (fails) throw new Error('no picture');
          return times.map(() => new Uint8Array(1));
        },
      },
    );
  const stills = async () => (await readFile(join(project, boardPath), 'utf8')).match(/<img/g)?.length;
  // Nothing is named as changed, yet both are taken, since there is no page so far.
  await refresh([]);
  expect(await stills()).toBe(2);
  // The failure reaches the caller only after the page was written without the still of b.
  await expect(refresh(['b'], true)).rejects.toThrow('no picture');
  expect([await stills(), (await readdir(join(project, stillsFolder))).length]).toEqual([1, 1]);
  // Again nothing is named as changed; the missing file alone has b taken anew, which gives the
  // counts 2, 1, 1.
  await refresh([]);
  expect([await stills(), asked]).toEqual([2, [2, 1, 1]]);
});
