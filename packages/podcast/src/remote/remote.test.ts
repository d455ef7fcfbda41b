/*
 * Tests the way of remote recordings from a browser's downloads to a session with cameras and a
 * recorder. The tables check names and the time window alone; the watch runs on real files with a
 * faked interval; the last test stages tracks and mixes them with real ffmpeg. Each test has a
 * temporary folder of its own.
 */
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { classifySession } from '../session/sessionLayout.ts';
import { listRecordings } from '../session/sessionFiles.ts';
import { createDownloadWatch, isInWindow } from './downloadWatch.ts';
import { listSpeakers, makeMicTracks, stageTrack } from './remoteSession.ts';
import { kindOfTrack, speakerOf } from './trackName.ts';

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'remote-'));
});
afterEach(async () => {
  // Here and not in the tests, so that a failed one does not leave its faked interval to the next.
  vi.useRealTimers();
  await rm(folder, { recursive: true, force: true });
});

// Kind and speaker are found independently: an unfinished download still names its speaker, and a
// date is no speaker though the kind is known. "Draw" must not pass for "raw". A speaker becomes a
// folder's name, so dots alone give none and backslashes turn into hyphens.
test.each([
  ['Ada Lovelace-raw-video.mp4', 'video', 'Ada Lovelace'],
  ['talk_12_Ada_raw_audio (1).wav', 'audio', 'talk 12 Ada'],
  ['raw-audio-Ada.wav', 'audio', 'Ada'],
  ['Ada-raw-video.mp4.crdownload', undefined, 'Ada'],
  ['.Ada-raw-video.mp4', undefined, 'Ada'],
  ['Ada-raw-audio.exe', undefined, 'Ada'],
  ['Draw video.mp4', undefined, undefined],
  ['..-raw-video.mp4', undefined, undefined],
  ['Dr. Ada..\\..\\x-raw-video.mp4', 'video', 'Dr. Ada..-..-x'],
  ['2026-01-02 raw video.mp4', 'video', undefined],
])('%s is a raw %s of %s', (name, kind, speaker) => {
  expect([kindOfTrack(name), speakerOf(name)]).toEqual([kind, speaker]);
});

const minutes = 60_000;
const days = 24 * 60 * minutes;
// All times are relative to an opening at 0. Alone, the window begins at -1 minute; a last move at
// -9 minutes brings that to -10, so -5 is inside. A last move at -7 days is held to one day back,
// so -3 days stays outside. It ends a day after the opening.
test.each([
  { why: 'begun a moment before', created: -0.5 * minutes, is: true },
  { why: 'long before', created: -5 * minutes, is: false },
  { why: 'in a pause, after the last one', created: -5 * minutes, lastMove: -9 * minutes, is: true },
  { why: 'days before, though after the last one', created: -3 * days, lastMove: -7 * days, is: false },
  { why: 'on another day', created: 2 * days, is: false },
])('a download that was begun $why: $is', ({ created, is, lastMove }) => {
  expect(isInWindow(created, 0, lastMove)).toBe(is);
});

test('a download is taken once it is whole; what cannot be taken stays, and is told once', async () => {
  // Only the interval is faked. `setTimeout` must really wait for the disk, and the clock must
  // agree with the times of the files.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  const told: string[] = [];
  const taken: string[] = [];
  const watch = createDownloadWatch({
    async take(_project, file) {
      if (file.includes('Eve')) throw new Error('the disk is full');
      taken.push(await readFile(file, 'utf8'));
      return { to: 'there', isSame: !file.includes('Odd') };
    },
    tell: (event) => void told.push(`${event.name}: ${event.type === 'moved' ? event.to : event.reason}`),
  });
  /** The next look at the folder, to its end. */
  const look = async () => {
    // One tick of the watch, then real time for its scan. A tick that comes during a scan starts
    // no second one.
    vi.advanceTimersByTime(2000);
    await new Promise((settle) => setTimeout(settle, 60));
  };
  const write = (name: string, text: string) => writeFile(join(folder, name), text);

  watch.begin({ folder, project: '/film', openedAt: Date.now() });
  await write('Ada-raw-video.mp4', 'beg');
  await write('Eve-raw-video.mp4', 'x');
  await write('Empty-raw-video.mp4', '');
  await write('letter.pdf', 'x');
  // The first look only notes sizes; a file is taken when a later look finds the same size.
  await look();
  await write('Ada-raw-video.mp4', 'begin');
  // Ada has grown from 3 bytes to 5 and must wait. Eve has kept her size, is tried and fails, and
  // so is told first.
  await look();
  expect(taken).toEqual([]);
  await look();
  expect(taken).toEqual(['begin']);
  // Eve must not be told again. These looks also forget Ada's size; otherwise "again", with 5
  // bytes like "begin", would count as whole at once.
  await look();
  await look();
  expect(told).toEqual(['Eve-raw-video.mp4: the disk is full', 'Ada-raw-video.mp4: there']);

  // The browser gives the name anew, since the first file is gone.
  await write('Ada-raw-video.mp4', 'again');
  await write('Odd-raw-video.mp4', 'for pages only');
  await look();
  // Not awaited: the interval is cleared before the call returns, so the next look has no tick.
  void watch.stop();
  await look();
  expect(taken, 'nothing after the stop').toHaveLength(1);
  watch.begin({ folder, project: '/film', openedAt: Date.now() });
  await look();
  await look();
  expect(taken.toSorted()).toEqual(['again', 'begin', 'for pages only']);
  // The original of what was converted is the person's only one.
  const left = ['Empty-raw-video.mp4', 'Eve-raw-video.mp4', 'Odd-raw-video.mp4', 'letter.pdf'];
  // Odd was taken but answered with `isSame` false, so the watch must not remove it. The empty
  // file and the letter were never tried.
  expect((await readdir(folder)).toSorted()).toEqual(left);
  await watch.stop();
});

// The downloads folder lies inside the project here. The first look notes the size, the second
// refuses, and the third says nothing, since the file was settled before the refusal.
test('what lies in the project itself is no download, and stays', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  const told: string[] = [];
  const watch = createDownloadWatch({
    take: async () => expect.unreachable(),
    tell: (event) => void told.push(event.type),
  });
  const assets = join(folder, 'assets');
  await mkdir(assets);
  await writeFile(join(assets, 'Ada-raw-video.mp4'), 'in use');
  watch.begin({ folder: assets, project: folder, openedAt: Date.now() });
  for (let looks = 0; looks < 3; looks++) {
    vi.advanceTimersByTime(2000);
    await new Promise((settle) => setTimeout(settle, 60));
  }
  await watch.stop();
  expect(told).toEqual(['skipped']);
  expect(await readdir(assets)).toEqual(['Ada-raw-video.mp4']);
});

/**
 * The extra arguments come after the input and so shape the output: padding can make it longer
 * than the 1 second. The volume lets the mix peak above 0.9, which the last test checks.
 */
const tone = (file: string, ...args: string[]) =>
  runFfmpeg(['-f', 'lavfi', '-t', '1', '-i', 'sine=frequency=300:sample_rate=48000,volume=8', ...args, file]);

test('downloads become a session that is read as cameras and a recorder', async () => {
  const [downloads, session] = [join(folder, 'downloads'), join(folder, 'session')];
  await mkdir(downloads);
  const put = async (name: string, ...args: string[]) => {
    const file = join(downloads, name);
    // Only sounds need to be real. The videos are known by name and compared by content, never
    // decoded, so text will do.
    await (name.endsWith('.wav') ? tone(file, ...args) : writeFile(file, args.join()));
    await stageTrack(session, file);
  };
  await mkdir(join(session, 'Ben'), { recursive: true });
  await writeFile(join(session, 'Ben/.0f8fad5b-d9cb-469f-a165-70867728950e.tmp.mp4'), 'half');
  await put('Ben-raw-video.mp4', 'ben');
  expect(await readdir(join(session, 'Ben')), 'what a crash has left is gone').toEqual(['Ben-raw-video.mp4']);
  await put('Ada-raw-video.mp4', 'part one');
  expect(await makeMicTracks(session), 'nobody is heard').toBe(0);
  await put('Ada-raw-audio.wav');
  expect(await makeMicTracks(session), 'one of two is heard').toBe(0);
  // Other content under a name that is taken gets "(1)"; the same content again, on the next line,
  // adds nothing.
  await put('Ada-raw-video.mp4', 'part two');
  await put('Ada-raw-video.mp4', 'part two');
  // One second of silence makes Ben's track 2 seconds long, against Ada's 1.
  await put('Ben-raw-audio.wav', '-af', 'apad=pad_dur=1');
  // A speaker named like the folder of the microphones gets "2", since `makeMicTracks` deletes
  // that folder each time.
  await put('Mic tracks-raw-audio.wav');
  expect(await listSpeakers(session)).toEqual([
    { name: 'Ada', video: true, audio: true },
    { name: 'Ben', video: true, audio: true },
    { name: 'Mic tracks 2', video: false, audio: true },
  ]);
  expect((await readdir(join(session, 'Ada'))).toSorted()).toEqual([
    'Ada-raw-audio.wav',
    'Ada-raw-video (1).mp4',
    'Ada-raw-video.mp4',
  ]);
  await expect(put('raw-video.mp4', 'whose')).rejects.toThrow("doesn't say whose track it is");

  // Two and not three: whoever has no video is left out of the recorder's tracks.
  expect(await makeMicTracks(session)).toBe(2);
  const { cameras, recorder } = classifySession(await listRecordings(session));
  expect(cameras.map(({ name }) => name)).toEqual(['Ada', 'Ben']);
  expect(recorder).toEqual([
    {
      ...{ stem: 'Zozirirud', part: 0, mix: 'Mic tracks/Zozirirud_LR.wav' },
      tracks: ['Mic tracks/Zozirirud_Tr1.wav', 'Mic tracks/Zozirirud_Tr2.wav'],
    },
  ]);
  const mix = join(session, 'Mic tracks/Zozirirud_LR.wav');
  const { output } = await runFfmpeg(['-i', mix, '-f', 's16le', 'pipe:1']);
  // The buffer may be a view into a larger one, so its offset is needed. Each sample takes two
  // bytes.
  const samples = new Int16Array(output.buffer, output.byteOffset, output.length / 2);
  expect(samples.length / 48_000, 'as long as the longest').toBeCloseTo(2, 1);
  // 32768 is full scale for 16 bits. The limiter holds the mix at 0.95; had it been brought up to
  // the full again, the peak would pass 0.96.
  const peak = samples.reduce((most, one) => Math.max(most, Math.abs(one)), 0) / 32_768;
  expect(peak).toBeGreaterThan(0.9);
  expect(peak).toBeLessThan(0.96);
});
