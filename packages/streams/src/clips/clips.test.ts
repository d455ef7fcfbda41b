/*
 * Follows a moment on its way to a finished clip: how it is planned, laid out, cut by FFmpeg,
 * given its card and watched over afterwards. Planning, cards and markup are checked on plain
 * values. The cutting test encodes real files and the guard test writes a real project, both
 * inside one temporary folder that is made before the first test and removed after the last.
 */
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { useOwnFfmpeg } from '@vantora/ffmpeg/ownCopy.testkit.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { blankPage } from '@vantora/core/source/blankPage.ts';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { layOverlay } from '../decorate/layOverlay.ts';
import { overlayFor } from '../overlays/overlayFor.ts';
import { createClipGuard } from './clipGuard.ts';
import { layOutClip } from './clipLayout.ts';
import { planClip } from './clipPlan.ts';
import { cutArguments } from './cutArguments.ts';

let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'clips-'));
});
afterAll(() => rm(folder, { recursive: true, force: true }));

const funny = 'Laugh emotes + Audio peak';
// Each moment is start, peak, end and reason. The first lasts 12 s with its peak 3 s in, so teaser
// and flash go ahead of it: 2.5 + 0.2 + 3 = 5.7. The second lasts 9 s, under the 10 that a teaser
// needs, and only the freeze is added: 9.4. The third has 2 s before its peak, less than the
// teaser's 2.5.
test.each([
  { why: 'what is funny is shown first', moment: [20, 23, 32, funny], plan: { teaserLen: 2.5, peakOut: 5.7 } },
  { why: 'not before a short clip', moment: [20, 23, 29, funny], plan: { teaserLen: 0, peakOut: 3, totalLen: 9.4 } },
  { why: 'not where it begins with its peak', moment: [20, 22, 32, funny], plan: { teaserLen: 0 } },
  { why: 'a win would be none any more', moment: [20, 29, 32, 'Audio peak + A win on screen'], plan: { teaserLen: 0 } },
  { why: 'a reaction may', moment: [20, 29, 32, 'Audio peak + A reaction on screen'], plan: { teaserLen: 2.5 } },
] as const)('$why', ({ moment: [start, peak, end, why], plan }) => {
  // Index 5 shows that both lists wrap around: 5 % 3 picks the third camera ratio, 5 % 5 the first
  // accent.
  const made = planClip({ start, peak, end, why, index: 5 });
  expect(made).toMatchObject({ camRatio: 0.44, accent: '#FFD166' });
  // The lengths are sums of fractions, so they are compared with a tolerance.
  for (const [name, value] of Object.entries(plan)) expect(made[name as 'peakOut']).toBeCloseTo(value);
});

test('the copy of FFmpeg that comes with the app cuts a clip with teaser, flash and freeze, and one without sound', async () => {
  useOwnFfmpeg();
  const file = join(folder, 'stream.mp4');
  await runFfmpeg([
    ...['-f', 'lavfi', '-i', 'testsrc=s=320x180:r=10:d=4', '-f', 'lavfi', '-i', 'sine=d=4', '-t', '4'],
    ...['-preset', 'ultrafast', file],
  ]);
  const size = { width: 320, height: 180 };
  // The teaser repeats the half second before the peak, from 0.5 to 1 within the cut.
  const cut = { file, start: 1, duration: 2, edit: { at: 1, teaserLen: 0.5 } };
  const camera = { left: 240, top: 135, width: 80, height: 45 };
  const layout = layOutClip(camera, size, 0.36);
  // 1920 × 0.36 is 691.2, which becomes the nearest even number.
  expect(layout.camH).toBe(692);
  await runFfmpeg(cutArguments({ ...cut, layout, out: join(folder, 'a.mp4') }));
  const { audio, seconds, video } = await probe(join(folder, 'a.mp4'));
  expect(video).toMatchObject({ width: 1080, height: 1920 });
  // Teaser, flash, clip and freeze, to within 0.05 s.
  expect(seconds).toBeCloseTo(0.5 + 0.2 + 2 + 0.4, 1);
  expect(audio).not.toBeNull();
  // With the peak at 0 there is no piece before it, and the freeze belongs to that piece, so the
  // length stays 2 s. The source does have sound; `hasAudio: false` alone keeps it out.
  const silent = { ...cut, edit: { at: 0, teaserLen: 0 }, hasAudio: false, layout: layOutClip(null, size) };
  await runFfmpeg(cutArguments({ ...silent, out: join(folder, 'b.mp4') }));
  const plain = await probe(join(folder, 'b.mp4'));
  expect(plain.audio).toBeNull();
  expect(plain.seconds).toBeCloseTo(2, 1);
});

test.each([
  { choice: 'auto', hasCam: false, clipIndex: 4, id: 'B3' },
  { choice: 'A1', hasCam: false, clipIndex: 4, id: 'A3' },
  { choice: 'D2', hasCam: false, clipIndex: 5, id: 'C3' },
  { choice: 'basic', hasCam: false, clipIndex: 3, id: 'basic' },
  { choice: 'gone', hasCam: true, clipIndex: 13, id: 'A2' },
])('the card for "$choice" is $id (camera: $hasCam)', ({ choice, id, ...clip }) => {
  expect(overlayFor(choice, clip).id).toBe(id);
});

test('a clip that gets its words again has them once, and none of them end its markup', () => {
  // The caption holds a closing tag and a quote, which would end an element or an attribute if
  // they were written as they are.
  const request = { choice: 'A1', clipIndex: 2, camH: 700, caption: 'A </DIV><B>" TEST', channel: 'holmferries' };
  const film = blankPage({ name: 'Clip', width: 1080, height: 1920, duration: 8 });
  const once = layOverlay(film, { ...request, punchline: { text: 'no way', from: 6, to: 12 } });
  // The punchline is asked for until 12, but the film ends at 8, so 2 s are left of it.
  expect(once.pages[0]!.text).toMatch(/"stream-punchline-3".*data-start="6" data-duration="2"/);
  // The page that goes in is decorated already. One id is left, so the earlier card and punchline
  // were replaced, not added to.
  const again = layOverlay(once.pages[0]!.text, { ...request, punchline: null });
  expect(again.pages[0]!.text.match(/ id="stream-/g)).toHaveLength(1);
  expect(again.pages[1]!.text).toContain('&lt;/DIV&gt;');
});

test('the app answers for a clip as long as nobody else has touched it', async () => {
  const project = join(folder, 'clip');
  const page = join(project, 'index.html');
  await mkdir(join(project, 'renders'), { recursive: true });
  await writeFile(page, '<p>a</p>');
  let strangers = false;
  const guard = createClipGuard({ strangerSince: async () => strangers });
  // A project that was never marked counts as changed.
  expect(await guard.refusal(project)).toBe('clip_changed');
  await guard.markMade(project);
  // Neither the export nor the ids may count as a change: if they did, the guard would refuse the
  // writes that follow.
  await writeFile(join(project, 'renders', 'clip.mp4'), 'its own export');
  await writeFile(page, '<p data-vna-id="x1">a</p>');
  // Both start at once, yet the second has to be compared with the signature that the first one
  // leaves behind.
  await Promise.all(['b', 'c'].map((text) => guard.ownWrite(project, () => writeFile(page, text))));
  expect(await guard.refusal(project)).toBeNull();
  strangers = true;
  expect(await guard.refusal(project)).toBe('film_loaded');
  await writeFile(page, 'somebody else');
  // The stranger is still there, but a changed clip is reported first.
  expect(await guard.refusal(project)).toBe('clip_changed');
  // Once found changed, a clip takes no more writes from the app either.
  await expect(guard.ownWrite(project, async () => undefined)).rejects.toThrow('The stream clip changed');
});
