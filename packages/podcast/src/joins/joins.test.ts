/*
 * Runs the whole way of blends on a small real project: make them, keep the result, harden one by
 * hand, blend again, harden the other. The steps of the one test build on each other, as each
 * checks the page and record that the step before left behind. Videos are made with ffmpeg and
 * files are written to a temporary folder, so only the look at faces and the history are stood in
 * for.
 */
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { createProjectWrites } from '@vantora/studio-server/files/projectWrites.ts';
import { jsonText } from '@vantora/system/files/jsonFile.ts';
import type { EpisodeRow, EpisodeRows } from '@vantora/studio-contracts/podcast/episode.ts';
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { filmPrint, readRows, recordText } from '../episode/readEpisode.ts';
import { records } from '../projectPaths.ts';
import { blendEpisode } from './blendEpisode.ts';
import { keepBlendResult, readBlendResult } from './blendResult.ts';
import { joinsOf, makeJoinHard } from './makeJoinHard.ts';

/** One camera that stands still, cut at 2 and at 4 seconds; then another one. */
async function makeProject() {
  const project = await mkdtemp(join(tmpdir(), 'vna-cut-'));
  onTestFinished(() => rm(project, { recursive: true }));
  for (const folder of ['analysis', '.vantora', 'podcast']) await mkdir(join(project, folder));
  for (const camera of ['a', 'b'])
    await runFfmpeg([
      ...['-f', 'lavfi', '-i', 'color=gray:size=64x36:rate=25:duration=12'],
      ...['-c:v', 'libx264', '-g', '10', '-pix_fmt', 'yuv420p', join(project, `podcast/${camera}.mp4`)],
    ]);
  const row = (camera: string, start: number, mediaStart: number): EpisodeRow => ({
    ...{ kind: 'video', src: `podcast/${camera}.mp4`, start, duration: 2, mediaStart, track: 1, camera },
  });
  // Each row skips a second of the recording, so the picture jumps at 2, 4 and 6 seconds. At 6 the
  // camera changes too, which leaves two cuts that can be blended.
  const rows = [row('a', 0, 0), row('a', 2, 3), row('a', 4, 6), row('b', 6, 9)];
  const videos = rows.map(
    ({ duration, mediaStart, src, start }, at) =>
      `  <video id="v${at}" src="${src}" data-start="${start}" data-duration="${duration}" data-media-start="${mediaStart}" data-track-index="1"></video>\n`,
  );
  const html = `<div data-composition-id="film" data-width="64" data-height="36" data-duration="8">\n${videos.join('')}</div>`;
  // The same spans in time of the recording: 0 to 2, 3 to 5, 6 to 8 and 9 to 11, which fit into
  // its 12 seconds and add up to the film's 8.
  const keep = [0, 3, 6, 9].map((start) => ({ start, end: start + 2 }));
  // The print has to be that of the page written below, or the episode would count as edited from
  // the start.
  const episode: EpisodeRows = { schema: 1, rows, words: [], duration: 8, keep, shift: 0, film: filmPrint(html) };
  const plan = { schema: 1, style: 'speaker-cuts', silence: 'off', fillers: 'cut', noise: 'keep', production: 'cut' };
  await writeFile(join(project, 'index.html'), html);
  await writeFile(join(project, records.episode), recordText(episode));
  // `blendEpisode` refuses an episode without a plan whose style is known, so the plan is needed
  // though nothing here looks at it.
  await writeFile(join(project, records.plan), jsonText({ ...plan, recording: 12, keep, cuts: [], mutes: [] }));
  return { project, page: () => readFile(join(project, 'index.html'), 'utf8') };
}

test('cuts of one camera are blended; one that is made hard stays so when all are blended again', async () => {
  const { page, project } = await makeProject();
  const writes = createProjectWrites({ historyOf: async () => undefined });
  const blend = () =>
    blendEpisode(project, {
      ...{ writes, copies: join(project, '.vantora/copies'), step: { label: 'Blend' }, report: () => {} },
      // Nobody is seen, so no face can melt.
      lookAt: async () => ({ size: { width: 64, height: 36 }, faces: [] }),
      signal: new AbortController().signal,
    });
  const before = await page();
  // The change of cameras at 6 seconds appears in neither count, as only cuts within one camera
  // are counted.
  expect(await blend()).toEqual({ state: 'done', blended: 2, hardSame: 0 });
  await keepBlendResult(project, { state: 'done', entryId: null, blended: 2, hardSame: 0 });
  expect(await readBlendResult(project)).toMatchObject({ blended: 2 });
  const [first, second] = await joinsOf(project);
  // Rounded, because a blend starts near its cut and not necessarily on it.
  expect([first!.at, second!.at].map(Math.round)).toEqual([2, 4]);
  const isEdited = async () => (await readRows(project))!.film !== filmPrint(await page());
  // Laying blends changes the page, but the print in the record moves along, so this is no edit by
  // hand.
  expect(await isEdited()).toBe(false);

  await makeJoinHard(project, first!.key, writes);
  expect(await joinsOf(project)).toEqual([second]);
  await expect(makeJoinHard(project, first!.key, writes)).rejects.toThrow('no longer in the film');
  // The second blend is still on the page and counts as blended without being placed again; the
  // first cut is now hard by the person's wish and counts in `hardSame`.
  expect(await blend()).toEqual({ state: 'done', blended: 1, hardSame: 1 });
  expect(await joinsOf(project)).toEqual([second]);
  await makeJoinHard(project, second!.key, writes);
  // With both blends gone the page is the first one again, character for character, and its print
  // fits.
  expect([await page(), await isEdited()]).toEqual([before, false]);
  // The kept result still says 2 blends and the cut is the same, but no blend row is left, so it
  // no longer holds.
  expect(await readBlendResult(project)).toBeUndefined();
});
