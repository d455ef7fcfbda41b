import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { PodcastProgress } from '@vantora/studio-contracts/podcast/podcastStatus.ts';
import type { CameraRecord, SessionAnalysis } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import { moveInside, writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { cp, mkdir, mkdtemp, readdir, rm, utimes } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { records } from '../projectPaths.ts';
import { readIntake } from './intakeRecord.ts';
import { takeIn } from './takeIn.ts';

/**
 * The first file also serves as the session's only sound.
 */
const analysis = (...rels: string[]): SessionAnalysis => ({
  cameras: rels.map((rel) => ({
    ...{ name: rel, fps: 25, size: { width: 64, height: 36 } },
    runs: [[{ rel, duration: 1, status: 'placed', s: 1, maxResidualMs: 0, segments: [] }]],
  })),
  session: { duration: 1, clips: [], audio: [{ rel: rels[0]!, start: 0 }], flags: [] },
  takes: [{ mixes: [[rels[0]!]] }],
  mics: [],
});

test('finished steps are kept, and copies of an earlier session stay until the new one is whole', async () => {
  const home = await mkdtemp(join(tmpdir(), 'vna-intake-'));
  onTestFinished(() => rm(home, { recursive: true }));
  const [project, first, second] = ['Project', 'First', 'Second'].map((name) => join(home, name)) as [
    string,
    string,
    string,
  ];
  await Promise.all([project, first, second].map((folder) => mkdir(folder)));
  const film = ['-f', 'lavfi', '-i', 'testsrc=s=64x36:r=25:d=1', '-f', 'lavfi', '-i', 'sine=d=1', '-c:a', 'aac'];
  await runFfmpeg([...film, '-pix_fmt', 'yuv420p', join(first, 'a.mp4')]);
  await cp(join(first, 'a.mp4'), join(second, 'a.mp4'));
  const tomorrow = Date.now() / 1000 + 86_400;
  await utimes(join(second, 'a.mp4'), tomorrow, tomorrow);

  const asked: string[] = [];
  const gone: string[] = [];
  const placed: string[] = [];
  const run = { signal: new AbortController().signal, report: (_progress: PodcastProgress) => {} };
  // The names come from the test and not from the disk, so a file can be analyzed before it
  // exists.
  const take = (folder: string, ...rels: string[]) =>
    takeIn(
      project,
      { folder },
      {
        analyze: async (job) => (asked.push(job.folder), analysis(...rels)),
        label: async () => undefined,
        remember: async () => {},
        place: (path, made) => (placed.push(path), moveInside(project, path, made)),
        // Paths to be removed are noted but not deleted, so old copies stay countable.
        async write(record: CameraRecord, paths) {
          await writeJsonInside(project, records.cameras, record);
          gone.push(...paths);
        },
      },
      run,
    );
  const copies = async () => (await readdir(join(project, 'podcast/proxies'))).length;

  // `b.mp4` is not there yet: analysis is done, the proxies fail, and the record stays to resume
  // from.
  await take(first, 'a.mp4', 'b.mp4');
  expect(await readIntake(project)).toMatchObject({
    steps: { analyze: 'done', proxies: 'failed', write: 'pending' },
    error: expect.stringContaining('b.mp4'),
  });
  await cp(join(first, 'a.mp4'), join(first, 'b.mp4'));
  await take(first, 'a.mp4', 'b.mp4');
  // Still one analysis, as the resumed take used the kept one; the record is gone once all is
  // done.
  expect([asked, await readIntake(project), await copies(), gone]).toEqual([[first], undefined, 2, []]);

  await take(second, 'a.mp4');
  // The new session is analyzed, and its one copy lies beside the two old ones, which are now
  // named for removal.
  expect([asked, await copies(), gone.length]).toEqual([[first, second], 3, 3]);
  expect(gone).toEqual(expect.arrayContaining([expect.stringMatching(/^podcast\/proxies\/video-b-/)]));

  // The camera's clock was ahead.
  const made = placed.length;
  // The source is dated a day later than the copy made from it, yet no new copy may be placed.
  await take(second, 'a.mp4');
  expect(placed).toHaveLength(made);
});
