/*
 * Writes a small film to disk, once as it is and once with one string replaced, and compares what
 * `readKeptFilm` gets from the two. Each row names the replacement and, where something should
 * count as lost, a piece of the expected message. A row without `lost` expects `undefined`.
 */
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { lostByRestyle, readKeptFilm } from './keptFilm.ts';

const film = `<div data-composition-id="film" data-width="10" data-height="10" data-duration="9">
  <video src="boat.mp4" data-start="1" data-duration="4"></video>
  <h1 data-start="0" data-duration="3">First boat</h1><p data-start="3" data-duration="3">The boat is late</p>
</div>`;

async function factsOf(html: string) {
  // A fresh folder for each call, so the changed film does not overwrite the first one.
  const project = await mkdtemp(join(tmpdir(), 'kept-'));
  await writeWhole(join(project, 'index.html'), html);
  return readKeptFilm(project);
}

test.each([
  { why: 'in letters of their own, and in capitals', from: 'First boat', to: '<i>F</i><i>I</i><i>R</i>ST BOAT' },
  { why: 'with another colour', from: '<h1', to: '<h1 style="color: red"' },
  { why: 'gone, though it is said elsewhere', from: 'First boat', to: 'First', lost: '- "boat"' },
  { why: 'other media', from: 'boat.mp4', to: 'ship.mp4', lost: 'boat.mp4 at 1 s for 4 s' },
  { why: 'another time', from: 'data-start="1"', to: 'data-start="2"', lost: 'boat.mp4 at 1 s for 4 s' },
])('a new look may not cost a film its words, media or times: $why', async ({ from, lost, to }) => {
  // `replace` with a string changes the first match alone: "boat" in the paragraph stays, and its
  // count falls from 2 to 1.
  const found = lostByRestyle(await factsOf(film), await factsOf(film.replace(from, to)));
  if (lost) expect(found).toContain(lost);
  else expect(found).toBeUndefined();
});
