/*
 * Checks buildGraphics from both ends. The first test gives it a list with many kinds of sources
 * and fake parts, and compares the reasons, the stage and the progress told. The second runs
 * ffmpeg for a real camera file and follows one person's cut-out through to the source it leaves
 * in the list.
 */
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { Graphic, GraphicsBuild } from '@vantora/studio-contracts/podcast/graphics.ts';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { GraphicsParts } from '../graphicsParts.ts';
import { buildGraphics } from './buildGraphics.ts';

let project: string;
beforeAll(async () => {
  project = await mkdtemp(join(tmpdir(), 'build-'));
  await mkdir(join(project, 'assets'));
  // An empty file will do, since a picture counts as built once its path exists.
  await writeFile(join(project, 'assets/a.jpg'), '');
});
afterAll(() => rm(project, { recursive: true }));

/**
 * One word starts at each full second, so the number in a word's id is also its time.
 */
const words = Array.from({ length: 90 }, (_, at) => ({ id: `w${at}`, text: 'so', start: at, end: at + 0.5 }));
const cut = { words, duration: 90, rows: [], shots: [], seats: [] };
const graphic = (id: string, at: number, change: object) =>
  ({ id, kind: 'broll', from: `w${at}`, to: `w${at}`, text: id, status: 'proposed', ...change }) as Graphic;

test('each graphic is built or told why not, and all of them count as looked over', async () => {
  // Seven, one more than a cut takes, so that the last in time is turned away.
  const behind = Array.from({ length: 7 }, (_, at) =>
    graphic(`b${at}`, at * 5, { kind: 'behind', source: { matte: {} } }),
  );
  const items = [
    ...behind,
    graphic('picture', 50, { source: { picture: { path: 'assets/a.jpg' } } }),
    graphic('wish', 55, { source: { picture: { wanted: 'a boat' } } }),
    graphic('moment', 60, { source: { moment: { id: 'm1' } } }),
    graphic('bare', 65, { source: { moment: { id: 'm2' } } }),
    graphic('gone', 70, { source: { drawn: {} }, removed: true }),
  ];
  const told: (GraphicsBuild | null)[] = [];
  const bundle = { sha256: 'a'.repeat(64), bytes: 1 };
  const parts = {
    // Only m1 can be fetched; m2 is in the list but has no bundle, which gives a reason of its
    // own.
    moments: async () => [
      { id: 'm1', bundle },
      { id: 'm2', name: 'Fold' },
    ],
    // Fetching succeeds but makes no page. The graphic therefore still counts as not made, while
    // the result asks for another run.
    fetchMoment: async () => '.vantora/refs/moments/m1',
    tellBuild: (_project: string, progress: GraphicsBuild | null) => void told.push(progress),
    faces: {},
  } as unknown as GraphicsParts;
  const work = { cut, html: '', register: 'steady', only: undefined, signal: new AbortController().signal };
  const { list, ...built } = await buildGraphics(project, { ...work, list: { stage: 'proposed', items } }, parts);

  expect(built).toMatchObject({ built: ['picture'], run: 'build', files: [] });
  // The first five fail as b5 does, and are skipped. Reasons follow the order of the list, not the
  // order in which the work was done.
  expect(built.failed.map(({ id, why }) => `${id}: ${why}`).slice(5)).toEqual([
    'b5: the cut shows no camera here',
    'b6: a cut takes 6 cutouts at most; this one is left out',
    'wish: its picture is still to be made or chosen',
    'moment: it is still to be made from its Moment',
    'bare: the Moment "Fold" has no bundle to fetch',
  ]);
  expect(list.stage).toBe('built');
  // A removed graphic comes back untouched, still proposed, and does not keep the stage from being
  // built.
  expect(list.items.at(-1)).toEqual(items.at(-1));
  // The total is 6 and not 7, because the one over the limit never becomes a job.
  expect(told[0]).toMatchObject({ cutting: { name: 'b0', at: 1, of: 6 } });
  expect(told.at(-1)).toBeNull();
});

test('whoever was cut out stands where the camera shows them, also in a longer cut-out', async () => {
  const grey = ['-f', 'lavfi', '-i', 'color=gray:s=160x90:r=10', '-t', '10'];
  await runFfmpeg([...grey, join(project, 'cam.mp4')]);
  // The clip starts a quarter of a second into its file, so times in the cut and times in the file
  // differ by 0.25.
  const rows = [{ kind: 'video' as const, src: 'cam.mp4', start: 0, duration: 9, mediaStart: 0.25, track: 0 }];
  const face = { x: 0, y: 0, w: 9, h: 9 };
  const parts = {
    faces: { lookAt: async () => undefined, lookAlong: async () => [{ faces: [face] }] },
    // The cut-out covers 1.2 to 9, far more than the half second of the word at 2 that the graphic
    // hangs on.
    removeBackground: async () => ({ file: 'made.webm', covers: { start: 1.2, end: 9 }, release() {} }),
    tellBuild() {},
  } as unknown as GraphicsParts;
  const items = [graphic('b', 2, { kind: 'behind', source: { matte: {} } })];
  // The film has the size of the camera picture, 160 by 90.
  const html = '<div data-composition-id="main" data-width="160" data-height="90"></div>';
  const built = await buildGraphics(
    project,
    {
      ...{ list: { stage: 'proposed', items }, cut: { ...cut, rows, shots: [{ start: 0, end: 9 }] }, html },
      ...{ register: 'steady', only: undefined, signal: new AbortController().signal },
    },
    parts,
  );
  expect(built.failed).toEqual([]);
  expect(built.list.items[0]?.source.matte).toMatchObject({ file: 'assets/cut-outs/b.webm', at: 1.05 });
});
