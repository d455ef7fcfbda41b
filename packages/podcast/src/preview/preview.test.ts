/*
 * Takes one temporary project from a rendered film through `adoptRender` to `cutPreview`, with
 * real files and real ffmpeg. Each step needs what the earlier ones have written: the version
 * mark, the film, the words and then the adopted files.
 */
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { readRows } from '../episode/readEpisode.ts';
import { records } from '../projectPaths.ts';
import { writeVersionMark } from '../versions/versionsFile.ts';
import { adoptRender } from './adoptRender.ts';
import { cutPreview } from './cutPreview.ts';

test('a film that a format has rendered becomes the episode, once, and looks can be tried on it', async () => {
  const project = await mkdtemp(join(tmpdir(), 'vna-format-'));
  onTestFinished(() => rm(project, { recursive: true }));
  for (const folder of ['.vantora/prepared-assets/cut', 'analysis', 'reel/renders', 'reel/assets/aroll'])
    await mkdir(join(project, folder), { recursive: true });
  // Nothing is adopted without a version mark, nor, below, with a mark but no film.
  expect(await adoptRender(project)).toBeUndefined();
  await writeVersionMark(project, { family: 'a', root: 'Talk', version: 'v2', format: 'reel' });
  expect(await adoptRender(project)).toBeUndefined();

  const render = ['-f', 'lavfi', '-i', 'testsrc2=size=64x114:rate=25:duration=3', '-pix_fmt', 'yuv420p'];
  await runFfmpeg([...render, join(project, 'reel/renders/reel.mp4')]);
  const said = (end: number, id?: string) => [{ ...(id && { id }), text: 'Harbour', start: 1, end }];
  // The second word ends at 3.6, while the film lasts 3 seconds.
  await writeFile(join(project, 'base-words.json'), JSON.stringify([...said(2, 'w1'), ...said(3.6, 'w2')]));
  await writeFile(join(project, '.vantora/prepared-assets/cut/base.json'), '{ "words": "base-words.json" }');
  // The id 7 must not come through: only the times are taken from here.
  await writeFile(
    join(project, 'reel/assets/aroll/transcript-tight.json'),
    JSON.stringify({ words: [...said(2), { ...said(2.5)[0], id: 7 }] }),
  );
  // `adoptRender` answers texts by path and leaves the writing to its caller. Once they are
  // written, the last call below finds nothing to adopt.
  const files = (await adoptRender(project))!;
  for (const [path, text] of Object.entries(files)) await writeFile(join(project, path), text!);
  expect(files['index.html']).toContain('data-width="64" data-height="114"');
  // The words of the cut end after the film: those of the format count, under the cut's ids.
  expect((await readRows(project))!.words).toEqual([
    { id: 'w1', text: 'Harbour', start: 1, end: 2 },
    { id: 'w2', text: 'Harbour', start: 1, end: 2.5 },
  ]);
  expect(Object.keys(files)).toContain(records.plan);
  expect(await adoptRender(project)).toBeUndefined();

  // Only the lower half is somebody: 64 × 114 / 2 is 3648, the start of row 57 of 114, hence the
  // crown of 0.5.
  const subjectOf = vi.fn(async ({ height, width }: { height: number; width: number }) =>
    new Uint8Array(width * height).fill(255, (width * height) / 2),
  );
  const shot = await cutPreview(project, subjectOf);
  expect(shot).toMatchObject({ title: 'Harbour Harbour', small: ['Harbour', 'Harbour'], person: { crown: 0.5 } });
  expect([shot.still.slice(0, 23), shot.person!.url.slice(0, 22)]).toEqual([
    'data:image/jpeg;base64,',
    'data:image/png;base64,',
  ]);
  // The count stays at one only if `readRows` answers the same object for unchanged files, since
  // the shots are kept by object.
  await cutPreview(project, subjectOf);
  expect(subjectOf).toHaveBeenCalledOnce();
});
