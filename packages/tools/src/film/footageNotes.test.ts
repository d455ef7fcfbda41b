import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';

import { openJobs } from '@vantora/runs/jobs.testkit.ts';
import { footageAt, type ReadRecipe } from './footageNotes.ts';

/**
 * The first video starts 1s into its file and plays at double speed, so film time 0.5 is 1 + 0.5 ×
 * 2 = 2s of that file.
 */
const film = `<div data-composition-id="film" data-width="640" data-height="360" data-duration="20">
  <video src="assets/joined.mp4" data-start="0" data-duration="5" data-media-start="1" data-playback-rate="2"></video>
  <video src="assets/one.mp4" data-start="4" data-duration="4"></video>
  <video src="assets/one.mp4" data-start="8" data-duration="2" data-hidden></video>
  <video src="assets/filmed.mp4" data-start="8" data-duration="2"></video>
</div>`;

const pieces = ['a', 'b', 'c'].map((name) => ({ path: `assets/${name}.mp4`, recipePath: `${name}.json` }));
const recipes: Record<string, Awaited<ReturnType<ReadRecipe>>> = {
  'assets/joined.mp4': { kind: 'joined', path: 'joined.json', seconds: 9, pieces },
  'assets/one.mp4': { kind: 'clip', path: 'one.json' },
};

// At 10 frames a second, 40 frames make the first piece 4s long. The second loses one shared frame
// and ends at 4 + 4 − 0.1 = 7.9s. At 4.5 the file's time is 10s, past its 9s, and the last piece
// still answers.
test.each([
  {
    why: 'where a clip begins in its file, and its speed, count',
    at: 0.5,
    told: /"joined.mp4" at 2s .* piece 1 of 3, "a.mp4", which plays 0s to 4s .* about 2s into/,
  },
  {
    why: 'a piece’s end is the next one’s, less the frame that they share',
    at: 1.5,
    told: /piece 2 of 3, "b.mp4", which plays 4s to 7.9s .* about 0.1s into the piece. The piece's recipe "b.json"/,
  },
  {
    why: 'the last piece needs no probe and takes what is left; all that plays is told',
    at: 4.5,
    told: /piece 3 of 3, .* 7.9s to 9s .* It also shows "one.mp4" at 0.5s .* recipe "one.json"/,
  },
  { why: 'hidden and filmed footage is not', at: 9, told: /^$/ },
])('$why', async ({ at, told }) => {
  const { project } = await openJobs();
  await writeFile(join(project, 'index.html'), film);
  // Probing the last piece fails on purpose; the answer must not depend on it.
  const words = await footageAt(project, at, {
    recipeOf: async (_project, file) => recipes[file],
    probe: async (_project, file) =>
      file === 'assets/c.mp4' ? Promise.reject(new Error('Gone')) : { fps: 10, frames: 40 },
  });
  expect(words).toMatch(told);
});
