/*
 * Drives a started app through agent tools and bridge calls, on one film whose records and video
 * are written by hand instead of being made from a recording. The setup cuts two seconds out of a
 * short talk, so every expected time can be worked out from the constants here. The tests share
 * that film and its stored state, so their order counts: the first one expects that no graphics
 * have been written yet. Waiting is done by polling, as agent jobs finish on their own time.
 */
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { records } from '@vantora/podcast/projectPaths.ts';
import { projectIdOf } from '@vantora/projects/projectId.ts';
import type { ShowNotes } from '@vantora/studio-contracts/podcast/episode.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { GraphicsBuilt, GraphicsView } from '@vantora/studio-contracts/podcast/graphics.ts';
import { existsSync } from 'node:fs';
import { copyFile, mkdir, readFile, writeFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { footageOf } from '../footage/footageService.ts';
import { type AppInHome, startInHome } from '../projects/app.testkit.ts';
import { studioOf } from '../studio/studioService.ts';

/**
 * Resolving the package's own package.json finds its demo folder wherever it is installed.
 */
const photos = join(dirname(createRequire(import.meta.url).resolve('@vladmandic/face-api/package.json')), 'demo');
/**
 * Length of the film after the cut; the recording is two seconds longer.
 */
const seconds = 32;
const said = 'My name is Ada Berg and we carry forty two boats. Nobody had seen that coming at all.'.split(' ');
/**
 * A word starts every 0.8 s and lasts 0.6 s. "boats." is w10 and ends at 8.6, "Nobody" is w11 and
 * starts at 8.8, so the cut at 8.7 falls between two sentences. These are times in the film, not
 * in the recording.
 */
const words = said.map((text, at) => ({ text, id: `w${at}`, start: at * 0.8, end: at * 0.8 + 0.6, seat: 0 }));

/**
 * The smallest page that plays: one video over the whole length and an empty paused timeline,
 * registered under the composition's id.
 */
const page = `<!doctype html>
<html><head><meta charset="utf-8"><script src="https://cdn.jsdelivr.net/npm/gsap@3.15.1/dist/gsap.min.js"></script></head><body>
<div id="main" data-composition-id="main" data-start="0" data-duration="${seconds}" data-width="1280" data-height="720">
  <video id="cam" src="podcast/proxies/a.mp4" muted playsinline data-start="0" data-duration="${seconds}" data-track-index="0" style="position:absolute;inset:0;width:100%;height:100%;object-fit:cover"></video>
</div>
<script>window.__timelines = window.__timelines || {}; window.__timelines["main"] = gsap.timeline({ paused: true });</script>
</body></html>
`;

let app: AppInHome;
let film: string;
/**
 * Tries again every 100 ms for up to a minute, until the check no longer throws; a check must
 * therefore throw, not return false.
 */
const until = <Answer>(check: () => Answer) => vi.waitFor(check, { timeout: 60_000, interval: 100 });

beforeAll(async () => {
  app = await startInHome({});
  // What finds faces is a program of its own, which only a built app has.
  Object.assign(footageOf(app.host), { lookAt: async () => undefined, lookAlong: async () => [] });
  film = (await app.call<{ path: string }>('projects.create', 'A talk')).path;
  // Neither ffmpeg nor writeFile makes missing folders.
  for (const folder of ['podcast/proxies', 'analysis', 'assets']) await mkdir(join(film, folder), { recursive: true });
  // Scaled until it covers 640 by 360, then cropped, so the photo fills the frame without being
  // stretched.
  const picture = 'scale=640:360:force_original_aspect_ratio=increase,crop=640:360,format=yuv420p';
  // A looped picture has no end of its own; the -t before the input gives it one.
  await runFfmpeg([
    ...['-loop', '1', '-framerate', '10', '-t', String(seconds), '-i', join(photos, 'sample4.jpg')],
    ...['-vf', picture, '-c:v', 'libx264', '-preset', 'ultrafast', join(film, 'podcast/proxies/a.mp4')],
  ]);
  const row = { kind: 'video', src: 'podcast/proxies/a.mp4', start: 0, duration: seconds, mediaStart: 0, track: 0 };
  // Two seconds of silence are gone.
  const keep = [
    { start: 0, end: 8.7 },
    { start: 10.7, end: seconds + 2 },
  ];
  // The cut fills the gap between the two kept spans: 8.7 + (34 - 10.7) = 32, the film's length.
  // Change one of these numbers and the others must follow.
  const cuts = [{ start: 8.7, end: 10.7, why: 'pause' }];
  const settings = { style: 'calm', silence: 'tight', fillers: 'cut', noise: 'keep', production: 'cut' };
  const shots = [{ start: 0, end: seconds, camera: 'A', seat: 0, zoom: 1, cause: 'one shot' }];
  const session = { duration: seconds, clips: [], audio: [], flags: [] };
  const labels = { wide: null, seats: [0], labels: [], people: ['Ada Berg'] };
  const write = (path: string, content: object) =>
    writeFile(join(film, path), JSON.stringify({ schema: 1, ...content }));
  await write(records.episode, { rows: [row], words, duration: seconds, keep, shift: 0 });
  await write(records.plan, { ...settings, recording: seconds + 2, keep, cuts, mutes: [], shots });
  // Seat 0, which all the words carry, belongs to Ada Berg here. Hers is the one name the graphics
  // may use.
  await write(records.cameras, { folder: film, analysis: { cameras: [], session, takes: [], mics: [] }, labels });
  await writeFile(join(film, 'index.html'), page);
});
afterAll(() => app.close());

/**
 * Runs one tool as an agent job and returns the whole log as text. A job whose tool refuses its
 * input also ends as done, so callers look for the refusal in the log.
 */
async function use(tool: string, input: object): Promise<string> {
  const id = await app.call<string>('agent.run', film, `call ${tool} ${JSON.stringify(input)}`, 'claude', null, {});
  const find = async () => (await app.call<AgentJob[]>('agent.jobs', film)).find((job) => job.id === id);
  await until(async () => expect((await find())?.status).toBe('done'));
  return JSON.stringify((await find())!.log);
}

/**
 * What is said must match words of the talk, for that is how the graphic finds its time.
 */
const name = { id: 'ada', kind: 'name', said: 'My name is Ada Berg', text: 'Ada Berg', source: { drawn: {} } };
/**
 * A box of null means that the element is not visible at that moment.
 */
const seenAt = async (at: number, selector: string) => {
  const { addressOf, filmPages } = studioOf(app.host);
  const size = { width: 1280, height: 720 };
  const shown = await filmPages.open({ address: addressOf(projectIdOf(film)), size, queue: 'agents' });
  try {
    return (await shown.boxesAt(at, [selector]))[0] !== null;
  } finally {
    // Closed also when the look throws, so a failed check leaves no page open.
    await shown.close();
  }
};

test('an agent proposes graphics: a name that nobody has is refused, a right one shows while it is said', async () => {
  expect(await use('podcast.writeGraphics', { items: [{ ...name, text: 'Eva' }] })).toContain('use one of Ada Berg');
  // The refused list must leave no record behind, not even an empty one.
  expect(existsSync(join(film, records.graphics))).toBe(false);

  expect(await use('podcast.writeGraphics', { items: [name] })).toContain('drawn');
  // The name is said from 0 to 3.8 s, so it shows at 2 and is gone at 9.
  expect([await seenAt(2, '#g-ada'), await seenAt(9, '#g-ada')]).toEqual([true, false]);
  expect(await readFile(join(film, 'boards/storyboard.html'), 'utf8')).toContain('<img src="stills/graphics-');
  expect(await use('podcast.readGraphics', {})).toContain('frame');
});

test('an agent reads what is said, why there is a cut, and keeps notes and chapters', async () => {
  expect(await use('podcast.readEpisodeTranscript', {})).toContain('My name is Ada Berg');
  // The one cut of the plan is a pause at 8.7 s, and 0.7 s is the limit named for tight silence.
  // The next check, at 3 s, is far from any cut.
  expect(await use('podcast.explainCut', { time: 9 })).toContain('None longer than 0.7 s.');
  expect(await use('podcast.explainCut', { time: 3 })).toContain('plays straight through');
  const chapters = [0, 10, 20].map((time) => ({ time, title: `Part ${time}` }));
  const quotes = [{ text: 'Nobody had seen that coming' }];
  const notes = { title: 'Boats', summary: 'Ada and her boats.', chapters, quotes };
  expect(await use('podcast.saveShowNotes', notes)).toContain('show-notes.json');
  const status = await app.call<{ notes: ShowNotes }>('podcast.status', film);
  // The quote was sent as text alone. Its speaker and time come from the words it matches:
  // "Nobody" starts at 8.8, given here as 9.
  expect(status.notes).toMatchObject({ title: 'Boats', stale: false, quotes: [{ speaker: 'Ada Berg', time: 9 }] });
  expect(await use('chapters.save', { chapters })).toContain('chapters.json');

  expect(await use('podcast.styleSpeakerCaptions', { speaker: 8, style: 'marker' })).toContain('Invalid arguments');
  const steps = async () => (await studioOf(app.host).histories.historyFor(film)).list().length;
  // Counted after the refused call above, so the difference belongs to the next call alone.
  const before = await steps();
  await use('podcast.styleSpeakerCaptions', { speaker: 0, style: 'marker', color: 'sky' });
  const looks = { captionStyles: { 0: 'marker' }, captionColors: { 0: 'sky' } };
  expect(await app.call('podcast.status', film)).toMatchObject(looks);
  // Both changes are the agent's turn.
  expect((await steps()) - before).toBe(1);
});

test('one graphic that cannot be built keeps none of the others back, and all is one step', async () => {
  await copyFile(join(photos, 'sample5.jpg'), join(film, 'assets/boat.jpg'));
  // The matte in the middle is the one that fails here. Standing between the others, it also shows
  // that a failure does not stop what comes after it.
  const items = [
    name,
    { id: 'boats', kind: 'behind', said: 'seen that coming', text: 'seen', source: { matte: {} } },
    {
      id: 'boat',
      kind: 'broll',
      said: 'forty two boats',
      text: 'A boat',
      source: { picture: { path: 'assets/boat.jpg' } },
    },
  ];
  expect(await use('podcast.writeGraphics', { items })).toContain('drawn');
  const built = await app.call<GraphicsBuilt>('podcast.build', film);
  expect(built).toMatchObject({ ok: true, built: ['ada', 'boat'], failed: [{ id: 'boats' }] });
  const view = await app.call<GraphicsView>('podcast.graphics', film);
  // The view keeps the order of the list: the name, the failed matte, the picture.
  expect(view).toMatchObject({ stage: 'built', items: [{ status: 'approved' }, { failed: expect.any(String) }, {}] });
  // A single undo must take back the whole build, both graphics together, and leave the proposal
  // as it was.
  expect(await app.call('agent.stepHistory', film, 'undo')).toMatchObject({ ok: true });
  expect((await app.call<GraphicsView>('podcast.graphics', film)).stage).toBe('proposed');
});
