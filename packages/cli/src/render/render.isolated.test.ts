/*
 * Renders small films from end to end with a real browser and FFmpeg, then decodes what was
 * written and checks pixels, sound, notes, errors and leftover processes. The shared film writes
 * frame numbers into its pictures as black and white squares; `numbersIn` reads them back, and
 * `expected` works out the same numbers without rendering. Tests that need another page write a
 * folder of their own. Several renders replace the same `film.mp4`, so the tests must run one
 * after another, and each reads its result before the next render.
 */
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { MediaFailure } from '@vantora/ffmpeg/failure.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';

import { decodePictures } from './decodePictures.ts';
import type { EarlyStart } from './filmSession.ts';
import { createReadyFilm } from './readyFilm.ts';
import { type RenderRequest, renderFilm } from './renderFilm.ts';

const place = mkdtempSync(join(tmpdir(), 'vantora-render-'));
const film = join(place, 'film');
const rate = { num: 30, den: 1 };
/**
 * Eight squares count to 255. The highest number needed is 177, from the 60000/1001 clip in the
 * last frame: (59/30 + 1) * 59.94 = 177.8, rounded down.
 */
const bits = 8;

/** Each clip shows its frame's number as eight squares, the lowest bit at the left; so does the page, in its first row. */
const clips = [
  { name: '25', fps: 25, attributes: 'data-start="0" data-duration="2"', at: (t: number) => t },
  { name: '30', fps: 30, attributes: 'data-start="0.5" data-duration="1" data-media-start="1.3"', at: (t: number) => t - 0.5 + 1.3 }, // prettier-ignore
  { name: '60000/1001', fps: 60_000 / 1001, attributes: 'data-start="0" data-duration="2" data-media-start="1"', at: (t: number) => t + 1 }, // prettier-ignore
  { name: '30', fps: 30, attributes: 'data-start="0" data-duration="2" data-playback-rate="0.5"', at: (t: number) => t / 2 }, // prettier-ignore
  { name: '30', fps: 30, attributes: 'data-start="0" data-duration="2" data-media-start="2.5" loop', at: (t: number) => 2.5 + (t % 0.5) }, // prettier-ignore
];

beforeAll(async () => {
  mkdirSync(film);
  // Clips with the same rate share one file, so the five clips need three. The name is kept as
  // text because FFmpeg takes the fraction 60000/1001 exactly.
  for (const fps of new Set(clips.map(({ name }) => name))) {
    // Square `bit` is white while that bit of the frame number `n` is set: frame 5 is 101 in
    // binary, so squares 0 and 2 light up.
    const squares = Array.from(
      { length: bits },
      (_, bit) => `drawbox=x=${bit * 20}:y=0:w=20:h=20:color=white:t=fill:enable='mod(floor(n/${2 ** bit}),2)'`,
    );
    // Three seconds of black, with a tone of about 1000 Hz that sounds only from 1 to 1.1 seconds.
    // Its beginning is what the sound test looks for.
    const inputs = [
      '-f',
      'lavfi',
      '-i',
      `color=black:s=160x20:r=${fps}:d=3`,
      '-f',
      'lavfi',
      '-i',
      "aevalsrc='sin(6283*t)*between(t,1,1.1)':d=3",
    ];
    const filters = ['-vf', squares.join()];
    // With a whole picture only every twelve frames, frame 39, where the second clip begins (1.3 s
    // * 30), cannot be decoded without the pictures before it.
    const coding = ['-c:v', 'libx264', '-preset', 'ultrafast', '-pix_fmt', 'yuv420p', '-g', '12'];
    // A slash in the name would point into a folder that does not exist, so it becomes a hyphen
    // here and in the `src` below.
    await runFfmpeg([...inputs, ...filters, ...coding, join(film, `${fps.replace('/', '-')}.mp4`)]);
  }
  // Row 0 belongs to the page, so clip `row` lies 20 pixels further down, and five clips fill the
  // height of 120. Only the first is heard: the third starts at media second 1, so its tone would
  // sound at the film's very beginning.
  const videos = clips.map(
    ({ name, attributes }, row) =>
      `<video style="top:${20 + row * 20}px" src="${name.replace('/', '-')}.mp4" ${attributes} ${row ? 'muted' : ''}></video>`,
  );
  // `show` draws from the time alone, so a page gives the same picture whichever frames it drew
  // before. The cap of 30 must match the one in `expected`.
  writeFileSync(
    join(film, 'index.html'),
    `<style>body { background: black } video, i { position: absolute; left: 0; height: 20px } i { width: 20px; background: white }</style>
    <div data-composition-id="film" data-width="160" data-height="120" data-duration="2">${videos.join('')}
      ${Array.from({ length: bits }, (_, bit) => `<i style="left:${bit * 20}px"></i>`).join('')}</div>
    <script>
      const squares = [...document.querySelectorAll('i')];
      // From its second second on the page stands still.
      const show = (time) => squares.forEach((square, bit) => (square.style.opacity = (Math.min(30, Math.round(time * 30)) >> bit) & 1));
      window.__timelines = { film: { duration: () => 2, seek: show, pause() {} } };
    </script>`,
  );
});
afterAll(() => rmSync(place, { recursive: true }));

/**
 * `options` come last and replace whole fields: a test that passes `encoding` has to give its
 * format and quality again. The default signal is never aborted.
 */
function render(options: Partial<RenderRequest> = {}) {
  return renderFilm({
    folder: film,
    output: join(place, 'film.mp4'),
    rate,
    encoding: { format: 'mp4', quality: 'standard' },
    signal: new AbortController().signal,
    tell: () => {},
    warn: () => {},
    ...options,
  });
}

/** For each frame the page's number and those of the clips; and a mark of all its pixels. */
async function numbersIn(file: string) {
  // Gray raw video has one byte per pixel and no padding, so a frame is exactly 160 * 120 bytes. A
  // film of another size would be cut up wrongly.
  const { output } = await runFfmpeg(['-i', file, '-f', 'rawvideo', '-pix_fmt', 'gray', 'pipe:1']);
  const size = 160 * 120;
  const numbers = Array.from({ length: output.length / size }, (_, frame) =>
    Array.from({ length: clips.length + 1 }, (_row, row) => {
      // The middle of the row's first square, where blurred edges do not reach. Row 1 of frame 0
      // gives (20 + 10) * 160 + 10 = 4810; each further square lies 20 bytes on.
      const pixel = frame * size + (row * 20 + 10) * 160 + 10;
      return Array.from({ length: bits }, (_bit, bit) => (output[pixel + bit * 20]! > 128 ? 2 ** bit : 0)).reduce(
        (sum, value) => sum + value,
      );
    }),
  );
  // The numbers look at 48 pixels of a frame; the hash changes with any pixel, so it can show that
  // two renders are identical.
  return { numbers, mark: createHash('sha1').update(output).digest('hex') };
}

/** In one go and without a pause, so that a render does not move on meanwhile. */
function commandsBelow() {
  // `ww` keeps the arguments from being cut off, since callers search them for words such as
  // `--type=renderer`.
  const { stdout } = spawnSync('ps', ['-Aww', '-o', 'pid=,ppid=,args='], { encoding: 'utf8', maxBuffer: 2 ** 26 });
  const rows = [...stdout.matchAll(/^ *(\d+) +(\d+) (.*)/gm)].map(([, pid, parent, command]) => ({
    pid: Number(pid),
    parent: Number(parent),
    command: command!,
  }));
  // Goes down from parent to child, so helpers that the browser starts are found as well as the
  // browser itself.
  const below = (pid: number): typeof rows =>
    rows.filter(({ parent }) => parent === pid).flatMap((row) => [row, ...below(row.pid)]);
  // A defunct process has ended and only waits to be collected by its parent, so it does not count
  // as left over.
  return below(process.pid).filter(({ command }) => !command.includes('<defunct>'));
}

/**
 * Two seconds at 30 frames per second.
 */
const expected = Array.from({ length: 60 }, (_, frame) => {
  const t = frame / 30;
  const seen = clips.map(({ fps, at, attributes }) => {
    // The one clip that does not fill the film is known by the text of its attributes, so a change
    // to them must be made here too. It is on from frame 15 to 44; otherwise its row is black,
    // which reads as 0.
    const isOn = !attributes.includes('"0.5" data-duration="1"') || (t >= 0.5 && t < 1.5);
    // A product that should be whole may come out a hair too small, and rounding down would then
    // name the frame before. The thousandth makes up for that.
    return isOn ? Math.floor(at(t) * fps + 1e-3) : 0;
  });
  return [Math.min(30, frame), ...seen];
});

test('every frame shows its moment, however many pages draw, and the sound is in step', async () => {
  await render({ workers: 1 });
  const alone = await numbersIn(join(place, 'film.mp4'));
  expect(alone.numbers).toEqual(expected);
  await render({ workers: 4 });
  // Replaces the first file, whose numbers and hash are already in memory. Four pages must give
  // the same pixels as one, not just the same numbers.
  expect((await numbersIn(join(place, 'film.mp4'))).mark).toBe(alone.mark);

  const { output } = await runFfmpeg([
    '-i',
    join(place, 'film.mp4'),
    '-f',
    's16le',
    '-ac',
    '1',
    '-ar',
    '8000',
    'pipe:1',
  ]);
  // The buffer may be a view into a larger block of memory, so its offset is passed on. Each
  // sample takes two bytes.
  const samples = new Int16Array(output.buffer, output.byteOffset, output.length / 2);
  // The first loud sample should be number 8000. Two digits allow less than 0.005 seconds, or 40
  // samples, either way. Silence gives -1, which lands near 0 and fails too.
  expect(samples.findIndex((sample) => Math.abs(sample) > 1000) / 8000).toBeCloseTo(1, 2);
});

test('a film that was made ready is recorded as it stands when it is asked for', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'vantora-ready-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const write = (light: number) =>
    writeFileSync(
      join(folder, 'index.html'),
      `<style>body { margin: 0; background: rgb(${light} ${light} ${light}) }</style>
      <div data-composition-id="film" data-width="160" data-height="90" data-duration="0.2"></div>`,
    );
  // Shrinks the first frame to a single gray pixel. Rounding to tens hides small losses of the
  // encoder: 38 and 42 both count as 40.
  const lightOf = async (early: EarlyStart) => {
    const output = join(folder, 'film.mp4');
    await render({ folder, output, early });
    const pixel = ['-frames:v', '1', '-vf', 'scale=1:1', '-f', 'rawvideo', '-pix_fmt', 'gray', 'pipe:1'];
    return Math.round((await runFfmpeg(['-i', output, ...pixel])).output[0]! / 10) * 10;
  };
  const signal = new AbortController().signal;
  write(40);
  const [kept, changed] = [createReadyFilm(signal), createReadyFilm(signal)];
  // Both must hold the dark page before it is rewritten. Asked for under the same word, the first
  // uses what it holds; asked for under another, the second has to show the page as it is now.
  for (const ready of [kept, changed]) await ready.hold(folder, 'dark');
  write(200);
  // The first is told nothing of the change, so it shows that it has not loaded the film again.
  expect([await lightOf(kept.startOf('dark')), await lightOf(changed.startOf('light'))]).toEqual([40, 200]);
});

// A whole picture every 0.5 seconds makes four in two seconds: at 0, 0.5, 1 and 1.5. The second
// case asks for no interval, so one is enough.
test.each([
  {
    asked: { chromaSubsampling: '444', keyframeIntervalSeconds: 0.5, maxBitrate: '2M' },
    video: { pixelFormat: 'yuv444p' },
    wholePictures: 4,
  },
  {
    asked: { hdrMode: 'force-hdr', videoBitrate: '1M' },
    video: { codec: 'hevc', pixelFormat: 'yuv420p10le', colour: { transfer: 'arib-std-b67' } },
    wholePictures: 1,
  },
] as const)('the encoder does what is asked of it: $asked', async ({ asked, video, wholePictures }) => {
  const output = join(place, 'asked.mp4');
  await render({ output, encoding: { format: 'mp4', quality: 'standard', ...asked } });
  expect((await probe(output)).video).toMatchObject(video);
  expect((await numbersIn(output)).numbers).toEqual(expected);
  // Decodes only the key pictures. `-vsync 0` passes each on once, where FFmpeg might otherwise
  // repeat pictures to fill the gaps. At 2x2 gray pixels, each is four bytes.
  const whole = await runFfmpeg([
    '-skip_frame',
    'nokey',
    '-i',
    output,
    '-vsync',
    '0',
    '-s',
    '2x2',
    '-f',
    'rawvideo',
    '-pix_fmt',
    'gray',
    'pipe:1',
  ]);
  // An encoder may set more key pictures than it was asked for, so this is a lower limit.
  expect(whole.output.length / 4).toBeGreaterThanOrEqual(wholePictures);
  rmSync(output);
});

test.each([
  { rule: 'body > div', format: 'mp4', isSlow: true },
  { rule: 'body > div', format: 'mov', isSlow: true },
  { rule: '#film', format: 'mov', isSlow: false },
] as const)(
  'a film whose own pictures would be wrong is recorded the slow way: $rule, $format',
  async ({ rule, format, isSlow }) => {
    const folder = mkdtempSync(join(tmpdir(), 'vantora-witness-'));
    onTestFinished(() => rmSync(folder, { recursive: true }));
    // Drawn into a canvas, the film is no longer the body's child.
    const style = `body { margin: 0; background: #248 } #film { height: 90px } ${rule} i { display: block; width: 40px; height: 40px; background: #f80 }`;
    const root = 'id="film" data-composition-id="film" data-width="160" data-height="90" data-duration="0.2"';
    writeFileSync(join(folder, 'index.html'), `<style>${style}</style><div ${root}><i></i></div>`);
    // `said` gathers the warnings, as `renderFilm` announces the slow way through `warn` and not
    // in its result.
    const [output, said] = [join(folder, `film.${format}`), [] as string[]];
    await render({ folder, output, encoding: { format, quality: 'standard' }, warn: (words) => void said.push(words) });
    // The point 20,20 lies inside the orange square, whose red is 255; the background's red is 34.
    // If the style rule is lost, the square has no size and the background shows.
    const corner = await runFfmpeg([
      '-i',
      output,
      '-vf',
      'crop=2:2:20:20',
      '-f',
      'rawvideo',
      '-pix_fmt',
      'rgb24',
      'pipe:1',
    ]);
    // The colour has to be right in every case; only the way there differs.
    expect([said.join().includes('the slow way'), corner.output[0]! > 200]).toEqual([isSlow, true]);
  },
);

test('where footage ends, its place is empty, though nothing else changes any more', async () => {
  const output = join(place, 'numbered.mp4');
  await render({ folder: 'dev/films/frames', output });
  // The clip lies here until second 9.
  const middle = ['-vf', 'crop=40:40:620:160,scale=1:1', '-f', 'rawvideo', '-pix_fmt', 'gray', 'pipe:1'];
  // The average light of the cropped place, as one gray value from 0 to 255.
  const lightAt = async (second: number) =>
    (await runFfmpeg(['-ss', String(second), '-i', output, '-frames:v', '1', ...middle])).output[0]!;
  expect([(await lightAt(8.5)) > 60, (await lightAt(9.5)) < 30]).toEqual([true, true]);
});

test('a GIF has every frame too', async () => {
  const output = join(place, 'film.gif');
  await render({
    output,
    rate: { num: 10, den: 1 },
    encoding: { format: 'gif', quality: 'standard' },
  });
  const { numbers } = await numbersIn(output);
  // A Set compares arrays by identity, so each frame's numbers become text first; pictures
  // repeated in decoding then count once. Every third of the 60 expected frames gives the 20 of a
  // film at 10 per second.
  expect([...new Set(numbers.map(String))]).toEqual(expected.filter((_, frame) => frame % 3 === 0).map(String));
});

test('a page that crashes is replaced, and no frame is lost', async () => {
  let crashed = false;
  // After ten frames are written, one page process is killed, once only. `commandsBelow` blocks
  // this process, so the render cannot go on between the look and the kill.
  await render({
    workers: 2,
    tell({ code, done }) {
      if (code !== 'capture' || done! < 10 || crashed) return;
      crashed = true;
      const pages = commandsBelow().filter(({ command }) => command.includes('--type=renderer'));
      process.kill(pages.at(-1)!.pid, 'SIGKILL');
    },
  });
  // Without this the test would also pass if no page had ever been killed.
  expect(crashed).toBe(true);
  expect((await numbersIn(join(place, 'film.mp4'))).numbers).toEqual(expected);
});

test.each(['start_browser', 'mix_sound', 'capture', 'encode'])(
  'a render that is stopped at "%s" leaves neither files nor processes',
  async (moment) => {
    // A folder for each moment, so that whatever is found in it afterwards comes from this render.
    const folder = join(place, 'stopped', moment);
    mkdirSync(folder, { recursive: true });
    const stop = new AbortController();
    const reason = new Error('enough');
    // The abort happens inside `tell`, in the middle of the render's own work. If the moment never
    // came, the render would succeed and the next expectation fail.
    const ended = render({
      output: join(folder, 'film.mp4'),
      signal: stop.signal,
      tell: ({ code }) => code === moment && stop.abort(reason),
    });
    // The very same error must come out: `renderFilm` puts only the failures it knows into other
    // words.
    await expect(ended).rejects.toBe(reason);
    expect(readdirSync(folder)).toEqual([]);
    const left = commandsBelow().map(({ command }) => command);
    expect(left.filter((command) => /chrom|ffmpeg/.test(command))).toEqual([]);
  },
);

// The row with pictures follows `inList`: a space becomes %20, `?v=1` is dropped, and a data
// address ends before its comma.
test.each([
  { why: 'a missing video', body: '<video src="gone.mp4" data-start="0" data-duration="1"></video>', code: 'source_missing', sentence: 'The video gone.mp4 is missing.' }, // prettier-ignore
  { why: 'missing pictures', body: '<img src="a, b.png"><img src="gone.png?v=1"><img src="data:image/png;base64,AAAA">', code: 'IMAGE_MISSING_FROM_FRAME', sentence: 'Frame 0 shows project:/a,%20b.png, project:/gone.png, data:image/png;base64, which failed to load, so the render stopped' }, // prettier-ignore
  { why: 'a sound that cannot be read', body: '<audio src="noise.mp3" data-start="0" data-duration="1"></audio>', code: 'source_missing', sentence: 'The sound noise.mp3 could not be read.' }, // prettier-ignore
  { why: 'a broken script', body: '<script>let x = ;</script>', code: 'broken_film', sentence: 'The script of index.html does not run: unexpected token in line 1.' }, // prettier-ignore
])('$why ends the render with a sentence', async ({ body, code, sentence }) => {
  // Two cases share the code `source_missing` and so this folder; the later one overwrites the
  // page of the earlier.
  const folder = join(place, code);
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, 'noise.mp3'), 'no sound');
  writeFileSync(
    join(folder, 'index.html'),
    `<div data-composition-id="film" data-width="160" data-height="120" data-duration="1">${body}</div>`,
  );
  await expect(render({ folder })).rejects.toMatchObject({ code, message: sentence });
});

test('what is missing from a film that could be rendered is told', async () => {
  const folder = join(place, 'told');
  mkdirSync(join(folder, 'node_modules'), { recursive: true });
  // An empty script that does exist, so no note may name it.
  writeFileSync(join(folder, 'node_modules/there.js'), '');
  // `early` fails while the page loads, `late` only when a frame past 0.5 seconds is drawn.
  writeFileSync(
    join(folder, 'index.html'),
    `<div data-composition-id="film" data-width="160" data-height="120" data-duration="1">
      <audio src="http://127.0.0.1:9/far.mp3" data-start="0" data-duration="1"></audio></div>
    <script src="gone.js"></script><script src="node_modules/there.js"></script>
    <script>alert('Nobody answers'); document.body.append(new Audio('made.wav'));</script>
    <script>window.__timelines = { film: { duration: () => 1, seek: (time) => time > 0.5 && late(), pause() {} } };</script>
    <script>early();</script>`,
  );
  const notes: string[] = [];
  const encoding = { format: 'mov', quality: 'standard' } as const;
  await render({
    folder,
    output: join(place, 'told.mov'),
    encoding,
    workers: 1,
    tell: ({ note }) => note && notes.push(note),
  });
  // The order counts too. Failures of scripts come last because `capture` asks the pages for them
  // after the final frame.
  expect(notes).toEqual([
    'The script gone.js is missing. The video is made without it.',
    'A script of the film adds a sound, which is not in the video: only those written in its pages are.',
    'Nothing lies behind the film, so the video is white there. With ProRes 4444 it stays transparent.',
    'The sound far.mp3 is no file of the project, so it is not in the video.',
    'A script of the film failed (early is not defined), so a part of the video may stand still.',
    'A script of the film failed (late is not defined), so a part of the video may stand still.',
  ]);
});

test('a decoder that dies is no end of its video', async () => {
  const file = join(film, '30.mp4');
  // The small video is blown up to 1280 by 720, about 3.7 MB per picture and 90 pictures long, so
  // the decoder should still be busy after the first one.
  const clip = { source: file, index: 0, start: 0, end: 3, mediaStart: 0, rate: 1, loops: false };
  const pictures = decodePictures(
    { ...clip, width: 1280, height: 720, pixels: 'rgba' },
    { from: 0, file, facts: await probe(file), rate, signal: new AbortController().signal },
  );
  // Waits for one picture, so that the decoder is surely running when it is looked for.
  await pictures.next();
  const decoder = commandsBelow().find(({ command }) => command.includes('rawvideo'))!;
  process.kill(decoder.pid, 'SIGKILL');
  // Pictures decoded before the kill may still arrive, so this reads on to the end. An ordinary
  // end would resolve and fail the test.
  const readRest = async () => {
    while (!(await pictures.next()).done);
  };
  await expect(readRest()).rejects.toBeInstanceOf(MediaFailure);
});
