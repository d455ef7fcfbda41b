/*
 * Runs uprightRows on a real temporary project with a mocked face finder. It checks that a side by
 * side shot is replaced by whoever talks, that faces found once are reused for the same recording,
 * and that a failing face finder still yields a clip.
 */
import type { LookAt } from '@vantora/footage/faces/face.ts';
import type { CameraRecord } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import { jsonText } from '@vantora/system/files/jsonFile.ts';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { madeWide } from '../framing/madeWide.ts';
import { cameraCopy, proxiesFolder, records } from '../projectPaths.ts';
import { uprightRows } from './uprightRows.ts';

const names = ['A', 'B'];
/** Two cameras, each on one person, and an episode that shows them side by side throughout. */
const recordOf = (folder: string): CameraRecord => ({
  ...{ schema: 1, folder },
  analysis: {
    cameras: names.map((name) => ({ name, fps: 25, size: { width: 1920, height: 1080 }, runs: [] })),
    session: {
      clips: names.map((camera) => ({ camera, rel: `${camera}.mp4`, start: 0, mediaStart: 0, duration: 40 })),
      ...{ duration: 40, audio: [], flags: [] },
    },
    ...{ takes: [], mics: [] },
  },
  labels: { wide: null, seats: [0, 1], labels: names.map((camera, seat) => ({ camera, seat, by: 'person' })) },
});
/**
 * Each person talks for half of the episode, so the range from 5 to 30 must give 15 seconds of one
 * camera and 10 of the other.
 */
const words = [
  { text: 'Yes.', start: 0, end: 20, seat: 0 },
  { text: 'No.', start: 20, end: 40, seat: 1 },
];

test('upright, whoever talks is shown in place of all side by side; faces are looked for anew in another recording', async () => {
  const project = await mkdtemp(join(tmpdir(), 'vna-upright-'));
  onTestFinished(() => rm(project, { recursive: true }));
  for (const folder of ['analysis', '.vantora', proxiesFolder]) await mkdir(join(project, folder), { recursive: true });
  // The middle of this face is at 1200 + 200 / 2 = 1300, which is where both crops are expected to
  // be centred.
  const face = { x: 1200, y: 300, w: 200, h: 300, embedding: [1], score: 0.9 };
  const lookAt = vi.fn<LookAt>(async () => ({ size: { width: 1920, height: 1080 }, faces: [face] }));
  const clipOf = async (folder: string) => {
    const cameras = recordOf(folder);
    await writeFile(join(project, records.cameras), jsonText(cameras));
    // The copies are empty, since the mocked finder never reads a picture.
    for (const name of names) await writeFile(join(project, cameraCopy(cameras, `${name}.mp4`)), '');
    // One shot of everybody covers the whole episode, which is the case in which uprightRows plans
    // the shots anew from the words.
    const plan = { shots: [{ start: 0, end: 40, camera: madeWide, seat: null, zoom: 1, cause: 'one shot' }] };
    const rows = { schema: 1 as const, duration: 40, shift: 0, keep: [{ start: 0, end: 40 }], words, rows: [] };
    const { signal } = new AbortController();
    const clip = await uprightRows({ project, cameras, plan, rows, lookAt, signal }, { start: 5, end: 30 });
    // A crop is kept in shares of the picture, so its middle is turned back into pixels; a row
    // without a crop stays null.
    const middles = clip.rows.map(({ crop }) => crop && Math.round((crop.x + crop.width / 2) * 1920));
    return [clip.rows.map(({ camera, duration, start }) => `${camera} ${start}-${start + duration}`), middles];
  };
  const shown = ['A 5-20', 'B 20-30'];
  expect(await clipOf('/one')).toEqual([shown, [1300, 1300]]);
  const looks = lookAt.mock.calls.length;
  await clipOf('/one');
  // The same recording again must be served from what the project remembers, without a single new
  // look.
  expect(lookAt).toHaveBeenCalledTimes(looks);

  // The faces cannot be looked at: the clip is made all the same.
  lookAt.mockRejectedValue(new Error('The faces process was stopped.'));
  expect(await clipOf('/other')).toEqual([shown, [null, null]]);
  // More calls prove that the faces of the first recording were not reused; the null crops alone
  // would not show that a look was tried.
  expect(lookAt.mock.calls.length).toBeGreaterThan(looks);
});
