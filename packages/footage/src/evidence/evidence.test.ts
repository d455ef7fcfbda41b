/*
 * Checks the measurements on real films, which ffmpeg makes in a temporary folder shared by the
 * tests and removed at the end. Each film is altered in one known way, so the expected frame
 * numbers follow from its filter.
 */
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { checkVideo } from './checkVideo.ts';

let folder: string;
const { signal } = new AbortController();
beforeAll(async () => void (folder = await mkdtemp(join(tmpdir(), 'evidence-'))));
afterAll(() => rm(folder, { recursive: true, force: true }));

/** A wall that moves steadily, 25 frames a second, with what `look` does to it. */
async function film(name: string, look: string, { late = 0 } = {}) {
  const file = join(folder, `${name}.mp4`);
  // The offset applies to the input that follows it, so it has to stand before the sound's `-i`.
  const sound = ['-itsoffset', String(late), '-f', 'lavfi', '-i', 'sine=440:d=4'];
  // `setpts` numbers the frames anew after `look`. When `select` drops frames 50 to 64, the old
  // frame 65 becomes frame 50 without a gap in time, and the jump is found there.
  await runFfmpeg([
    ...['-f', 'lavfi', '-i', 'smptehdbars=s=320x180:r=25', ...sound],
    ...['-filter_complex', `[0:v]scroll=horizontal=0.002,${look},setpts=N/25/TB[v]`, '-map', '[v]', '-map', '1:a'],
    ...['-t', '4', '-c:v', 'libx264', '-crf', '12', '-pix_fmt', 'yuv420p', '-c:a', 'aac', file],
  ]);
  return file;
}

test.each([
  ['steady', 'null', []],
  ['jump', "select='not(between(n,50,64))'", [{ type: 'jump', frame: 50 }]],
  ['flash', "drawbox=c=white:t=fill:enable='between(n,40,42)'", [{ type: 'flicker', frame: 40, frames: [40, 42] }]],
])('%s: what does not follow from the frame before it is named', async (name, look, events) => {
  const { continuity } = await checkVideo(await film(name, look), { checks: ['continuity'], signal });
  expect(continuity).toMatchObject({ tier: events.length ? 'note' : 'ok', events });
  expect(continuity!.events).toHaveLength(events.length);
});

test('sound that comes late is told of; a file without sound says so', async () => {
  const late = await checkVideo(await film('late', 'null', { late: 0.2 }), {
    checks: ['av_offset', 'loudness'],
    signal,
  });
  expect(late.av_offset).toMatchObject({ tier: 'note' });
  // Sound that is 0.2 s late makes the figure about -0.2; the tolerance is one frame at 25 a
  // second.
  expect(
    Math.abs((late.av_offset as unknown as { picture_after_sound: number }).picture_after_sound + 0.2),
  ).toBeLessThan(0.04);
  expect(late.loudness).toMatchObject({ tier: 'ok' });
  const mute = join(folder, 'mute.mp4');
  // There is no sound input, so the file has a picture stream alone.
  await runFfmpeg(['-f', 'lavfi', '-i', 'testsrc=s=64x64:r=25:d=1', '-pix_fmt', 'yuv420p', mute]);
  expect((await checkVideo(mute, { checks: ['av_offset'], signal })).av_offset).toEqual({
    tier: 'note',
    missing: 'sound',
  });
  // The offset check answers with a note here, but loudness has nothing to measure and refuses.
  await expect(checkVideo(mute, { checks: ['loudness'], signal })).rejects.toThrow('no sound');
});
