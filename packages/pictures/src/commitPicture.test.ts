/*
 * Commits pictures into a real project in a temporary folder and reads back what lies on the disk:
 * pages, pixels and the history. Before each test one red picture, a page and a scene are written
 * anew, and `parts` joins the engine's operations to writes that share the test's own history.
 * `change` prepares the picture and builds a request from it; `commitPicture` carries it out, and
 * the tests then correct, spread, restore or undo the result.
 */
import type { PictureCommit } from '@vantora/studio-contracts/media/pictureCommit.ts';
import { createProjectWrites } from '@vantora/studio-server/files/projectWrites.ts';
import { openFileHistory, type FileHistory } from '@vantora/studio-server/history/fileHistory.ts';
import { PERSON } from '@vantora/studio-server/history/steps.ts';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { commitPicture } from './commitPicture.ts';
import { createOperations } from './engine/operations.ts';
import type { PictureEngine } from './engine/pictureEngine.ts';
import { planeOf } from './engine/raster.ts';
import { restoreOriginal, useEverywhere } from './originals.ts';

/**
 * The callback answers with a plane of the part's size and never looks at the picture, so no model
 * has to run.
 */
const operations = createOperations(async (_picture, part) => planeOf(part));
const request = ((name: keyof typeof operations, args: never) => operations[name](args)) as PictureEngine['request'];
const page = `<div data-composition-id="film">
  <img class="clip" id="photo" data-vna-id="p" src="assets/Photo (1).png" data-start="0" data-duration="3">
</div>
`;
/**
 * The scene names the same picture otherwise than the page does: relative to its own folder and
 * with the space encoded. Both must be recognised as one file.
 */
const scene = '<div data-composition-id="scene"><img data-vna-id="q" src="../assets/Photo%20(1).png"></div>\n';

let base: string;
let project: string;
let history: FileHistory;
let parts: Parameters<typeof commitPicture>[0];
const read = (path: string) => readFileSync(join(project, path), 'utf8');

beforeEach(async () => {
  base = mkdtempSync(join(tmpdir(), 'vantora-pictures-'));
  project = join(base, 'film');
  for (const folder of ['assets', 'scenes']) mkdirSync(join(project, folder), { recursive: true });
  const picture = { width: 200, height: 100, channels: 3, background: '#c03020' } as const;
  await sharp({ create: picture }).png().toFile(join(project, 'assets/Photo (1).png'));
  writeFileSync(join(project, 'index.html'), page);
  writeFileSync(join(project, 'scenes/end.html'), scene);
  history = await openFileHistory({ project, root: join(base, 'h'), onError: (failure) => expect(failure).toBe(0) });
  // Writes and tests hold the same history, so the entries that a commit answers can be undone
  // directly.
  parts = { engine: { request }, writes: createProjectWrites({ historyOf: async () => history }) };
});
afterEach(async () => {
  // The history keeps its files under `base`, so it is closed before that folder goes.
  await history.close();
  rmSync(base, { recursive: true });
});

/** The left half of the picture is chosen. */
async function change(more: object): Promise<PictureCommit> {
  // The key holds the file's time and size as they are now, so a request must be built after the
  // last write to the picture.
  const { height, imageKey, width } = await operations.prepare({ file: join(project, 'assets/Photo (1).png') });
  // `at % width` is the column: of 200 columns the first 100 are chosen, over 100 rows, which
  // gives the area of 10,000.
  const alpha = Uint8Array.from({ length: width * height }, (_, at) => (at % width < 100 ? 255 : 0));
  return {
    ...{ verb: 'cutOut', projectId: project, assetPath: 'assets/Photo (1).png', imageKey, label: 'dog' },
    ...{ targetVnaId: 'p', targetSelector: null, mask: { width, height, alpha, area: 10_000 } },
    prompts: { points: [[5, 5]], labels: [1], box: null },
    ...more,
  } as PictureCommit;
}

test('a cut-out, its page and its line in the list are one step; an edit made meanwhile stays', async () => {
  // Edits the page while the picture is being made, after the request was built, and records that
  // as a step of its own. A commit that had read the page before would overwrite the heading.
  const slow = (async (name: keyof typeof operations, args: never) => {
    writeFileSync(join(project, 'index.html'), read('index.html').replace('</div>', '  <h1>New title</h1>\n</div>'));
    await history.checkpoint();
    return operations[name](args);
  }) as PictureEngine['request'];
  const answer = await commitPicture({ ...parts, engine: { request: slow } }, project, await change({}));
  expect(answer.files).toEqual(['assets/Photo (1)-dog-cutout.png', 'index.html', '.media/manifest.jsonl']);
  expect(read('index.html')).toMatch(/id="dog-cutout"[^]*New title/);
  const { data, info } = await sharp(join(project, answer.files[0]!)).raw().toBuffer({ resolveWithObject: true });
  // Not cropped, as it lies over a picture of the page. Byte 3 is the alpha of the first pixel,
  // byte 799 that of the last in the top row.
  expect([info.width, data[3], data[199 * 4 + 3]]).toEqual([200, 255, 0]);

  const better = await change({ corrects: answer.files[0], label: 'cat' });
  const corrected = await commitPicture(parts, project, better);
  expect(corrected.vnaId).toBe(answer.vnaId);
  expect(read('index.html').match(/-cutout"/g)).toHaveLength(1);
  // Once corrected, the first result no longer stands as it was made, so the same request is
  // refused the second time.
  await expect(commitPicture(parts, project, better)).rejects.toThrow('Make a new one instead');

  for (const id of [corrected.historyEntryId, answer.historyEntryId])
    expect(await history.undo([id], PERSON)).toMatchObject({ ok: true });
  expect(read('index.html')).toBe(page.replace('</div>', '  <h1>New title</h1>\n</div>'));
  expect(existsSync(join(project, answer.files[0]!))).toBe(false);
});

test('a cut-out for itself is cropped, with its styles drawn in', async () => {
  const styles = {
    outline: true,
    shadow: true,
    texture: {
      ...{ id: 'x', projectPath: 'assets/Photo (1).png', strength: 1 },
      blend: 'multiply',
      scale: 0.5,
      tint: '#00ff00',
    },
  };
  const { files, vnaId } = await commitPicture(parts, project, await change({ targetVnaId: null, styles }));
  expect(vnaId).toBeUndefined();
  const { width } = await sharp(join(project, files[0]!)).metadata();
  // The 100 chosen columns plus room for the outline and shadow, yet far from the whole 200.
  expect(width).toBeGreaterThan(100);
  expect(width).toBeLessThan(130);
  expect(read('index.html')).toBe(page);
});

test('without its background, a picture itself is transparent, and as large; its original comes back', async () => {
  const styles = { outline: true, shadow: false, texture: null };
  const bare = await change({ verb: 'removeBackground', label: null, styles });
  const { files, vnaId } = await commitPicture(parts, project, bare);
  expect([files[0], vnaId]).toEqual(['assets/Photo (1)-without-background.png', 'p']);
  expect(read('index.html').match(/<img/g)).toHaveLength(1);
  expect(read('index.html')).toContain(`src="${files[0]}"`);
  const { data, info } = await sharp(join(project, files[0]!)).raw().toBuffer({ resolveWithObject: true });
  expect([info.width, info.height, data[3], data[199 * 4 + 3]]).toEqual([200, 100, 255, 0]);
  expect([...data.subarray(100 * 4, 101 * 4)]).toEqual([255, 255, 255, 255]); // its outline
  expect((await useEverywhere(parts.writes, project, { vnaId: 'p' })).updated).toBe(1);

  const again = await change({ verb: 'removeBackground', label: null, corrects: files[0] });
  expect(read('index.html')).toContain('data-derived-edit="removed: background, all around"');
  await commitPicture(parts, project, again);
  // However often the result is corrected, the page must tell of the removal once.
  expect(read('index.html').match(/background removed/g)).toHaveLength(1);
  await restoreOriginal(parts.writes, project, { vnaId: 'p' });
  expect(read('index.html')).toContain('src="assets/Photo (1).png"');
});

test('a cleaned picture goes everywhere and back; what changed on the disk is not touched', async () => {
  const { png } = { png: await sharp(join(project, 'assets/Photo (1).png')).negate().png().toBuffer() };
  const cleaned = await change({ verb: 'removeObject', fill: { png: new Uint8Array(png), workSize: 512, dilate: 4 } });
  const { files } = await commitPicture(parts, project, cleaned);
  // The middle of the chosen half is at column 50 of 200, in the left third, and at row 50 of 100,
  // in the middle one, which adds no word.
  expect(read('index.html')).toContain('data-derived-edit="removed: dog, left"');
  expect((await useEverywhere(parts.writes, project, { vnaId: 'p' })).updated).toBe(1);
  expect(read('scenes/end.html')).toContain(`src="../${encodeURI(files[0]!)}"`);
  await restoreOriginal(parts.writes, project, { vnaId: 'q' });
  expect(read('scenes/end.html')).toContain('src="../assets/Photo%20(1).png"');
  await expect(restoreOriginal(parts.writes, project, { vnaId: 'q' })).rejects.toThrow('already the original');

  // Another size and time, so the key inside `cleaned` no longer fits the file.
  writeFileSync(join(project, 'assets/Photo (1).png'), 'another');
  await expect(commitPicture(parts, project, cleaned)).rejects.toThrow('has changed since it was opened');
});
