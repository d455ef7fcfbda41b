/**
 * Makes the sound and footage of the sample films, and the sound of the lessons, anew: `npx tsx dev/films/makeMedia.ts`. The files are committed, so
 * that nobody needs to; ffmpeg, espeak-ng and flite must be installed.
 */
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { runFile } from '@vantora/system/process/runFile.ts';
import { playKicks, playMusic } from './music.ts';
import { talkLines } from './talkLines.ts';

/**
 * Output paths start from this folder, so the script can be run from anywhere.
 */
const films = import.meta.dirname;
/**
 * Overwrites existing files without asking and prints errors only.
 */
const ffmpeg = (...args: string[]) => runFile('ffmpeg', ['-hide_banner', '-loglevel', 'error', '-y', ...args]);

/** The ending of `file` says how it is written. */
async function writeSound({ samples, rate }: ReturnType<typeof playMusic>, file: string, bits: string) {
  // Named after the output's last part alone, so two files of the same name must not be written at
  // once.
  const raw = join(tmpdir(), `vna-${basename(file)}.raw`);
  // The whole buffer is written without a header, which is why ffmpeg must be told the format, the
  // rate and the two channels. The samples must be 16-bit, with the channels taking turns.
  await writeFile(raw, new Uint8Array(samples.buffer));
  await ffmpeg('-f', 's16le', '-ar', String(rate), '-ac', '2', '-i', raw, '-b:a', bits, file);
  await rm(raw);
}

const makeMusic = () => writeSound(playMusic(), join(films, 'launch/assets/morning.m4a'), '128k');

/**
 * `pauseAfter` is in seconds.
 */
const spoken = [
  { text: 'Rent day again?', pauseAfter: 0.5 },
  { text: 'Raduz keeps an eye on it,', pauseAfter: 0.18 },
  { text: 'and tells you three days before.', pauseAfter: 0.5 },
  { text: 'So you can think of something nicer.', pauseAfter: 0.6 },
];

/** Each line alone, so that the pauses are where a person would breathe. 7.9 s. */
async function makeVoice(file: string) {
  // One fixed folder that is removed at the end, so two runs of this function must not overlap.
  const folder = join(tmpdir(), 'vna-voice');
  await mkdir(folder, { recursive: true });
  // Cuts silence at the start only. The filter below therefore turns the sound round, cuts again
  // and turns it back, which trims the end as well.
  const quiet = 'silenceremove=start_periods=1:start_threshold=-45dB';
  const lines = spoken.map(async ({ text }, at) => {
    const wave = join(folder, `${at}.wav`);
    const manner = ['--setf', 'duration_stretch=1.08', '--setf', 'int_f0_target_mean=176'];
    await runFile('flite', ['-voice', 'slt', ...manner, '-t', text, '-o', wave]);
    return wave;
  });
  // The lines are spoken at the same time, but Promise.all keeps their order, so input 0 is the
  // first line and the labels fit.
  const inputs = (await Promise.all(lines)).flatMap((wave) => ['-i', wave]);
  const parts = spoken.map(
    ({ pauseAfter }, at) => `[${at}]${quiet},areverse,${quiet},areverse,apad=pad_dur=${pauseAfter}[l${at}]`,
  );
  const room = 'highpass=f=90,equalizer=f=250:t=q:w=1:g=-2,equalizer=f=3200:t=q:w=1:g=2';
  // Evens out the loudness: a level of -10 dB is 10 above the threshold, which the ratio of 2.5
  // shrinks to 4, so it comes out near -16 and near -11 after the 5 dB of gain. The limiter
  // catches peaks.
  const level = 'acompressor=threshold=-20dB:ratio=2.5:attack=8:release=120,volume=5dB,alimiter=limit=0.8';
  const all = `${spoken.map((_, at) => `[l${at}]`).join('')}concat=n=${spoken.length}:v=0:a=1`;
  // The padding fills a shorter voice up to 7.9 s and `-t` cuts a longer one, so the length is the
  // same either way.
  const filter = [...parts, `${all},${room},${level},apad=whole_dur=7.9,aresample=44100`].join(';');
  await ffmpeg(...inputs, '-filter_complex', filter, '-t', '7.9', '-ac', '1', '-b:a', '96k', file);
  await rm(folder, { recursive: true });
}

async function makeLessonSounds() {
  const assetsOf = (lesson: string) => join(films, '../../app/resources/lessons/starters', lesson, 'assets');
  const write = async (lesson: string, name: string, make: (file: string) => Promise<unknown>) => {
    await mkdir(assetsOf(lesson), { recursive: true });
    await make(join(assetsOf(lesson), name));
  };
  // Each file waits for the one before. The lessons share file names, and with them the temporary
  // files.
  for (const lesson of ['kick-words', 'kick-words-late'])
    await write(lesson, 'kick120.mp3', (file) => writeSound(playKicks(), file, '96k'));
  for (const lesson of ['sound-own', 'vo-and-music', 'music-too-loud'])
    await write(lesson, 'music.mp3', (file) => writeSound(playMusic(), file, '96k'));
  for (const lesson of ['vo-and-music', 'music-too-loud']) await write(lesson, 'vo.mp3', makeVoice);
}

/**
 * Ten seconds whose every frame carries its number twice: for people as figures, for tests as ten squares along the
 * upper edge, white for 1, the lowest bit at the left. A beep marks each second.
 */
async function makeNumberedClip() {
  // The square for a bit lights up when frame number divided by 2^bit, rounded down, is odd. Frame
  // 5 lights bits 0 and 2, at x 16 and 112. The clip has 300 frames and ten bits reach 1023, so no
  // number comes twice.
  const squares = Array.from(
    { length: 10 },
    (_, bit) => `drawbox=x=${16 + bit * 48}:y=16:w=40:h=40:color=white:t=fill:enable='mod(floor(n/${2 ** bit}),2)'`,
  );
  // The black bar is drawn first, so that an unlit square reads as dark whatever the gradient
  // behind it.
  const picture = [
    'drawbox=x=0:y=0:w=iw:h=72:color=black:t=fill',
    ...squares,
    "drawtext=font=monospace:fontsize=96:fontcolor=white:x=(w-tw)/2:y=(h-th)/2+20:text='%{eif\\:n\\:d\\:4}'",
  ].join(',');
  // The beep is a tone of 880 Hz that is let through for the first 0.08 s of each second.
  await ffmpeg(
    ...[
      '-f',
      'lavfi',
      '-i',
      'gradients=s=640x360:r=30:d=10:c0=0x1d3b4a:c1=0x7a4a68:x0=0:y0=0:x1=640:y1=360:speed=0.01',
    ],
    ...['-f', 'lavfi', '-i', "aevalsrc='0.5*sin(2*PI*880*t)*lt(mod(t,1),0.08)':s=48000:d=10"],
    ...[
      '-vf',
      picture,
      '-c:v',
      'libx264',
      '-preset',
      'slow',
      '-crf',
      '24',
      '-g',
      '60',
      '-pix_fmt',
      'yuv420p',
      '-c:a',
      'aac',
      '-b:a',
      '64k',
      '-movflags',
      '+faststart',
    ],
    join(films, 'frames/assets/numbered.mp4'),
  );
}

/** Each word is spoken alone and laid at a time that is written down, so the words' times are exact. */
async function makeTalk() {
  const folder = join(tmpdir(), 'vna-talk');
  await mkdir(folder, { recursive: true });
  // Must be the rate at which espeak-ng writes its files, because the samples are copied without
  // conversion.
  const rate = 22_050;
  // Room for 90 s although 60 are allowed, so a talk that runs somewhat over reaches the check
  // below with its real length.
  const sound = new Int16Array(rate * 90);
  const words: object[] = [];
  let at = 0.6;
  for (const line of talkLines) {
    for (const text of line.text.split(' ')) {
      // The same file is written anew for each word, so the words must be made one after another.
      const file = join(folder, 'word.wav');
      const voice =
        line.seat === 0 ? ['-v', 'en-gb', '-p', '62', '-s', '205'] : ['-v', 'en-us', '-p', '28', '-s', '195'];
      // Punctuation is taken out for the speaker only; the transcript keeps the word as written.
      await runFile('espeak-ng', [...voice, '-w', file, text.replaceAll(/[^\w' ]/g, '')]);
      const bytes = await readFile(file);
      // Skips the 44 bytes of the WAV header and drops an odd last byte, since 16-bit samples need
      // an even length. The slice is a copy that begins at offset 0, as Int16Array needs an
      // aligned start.
      const spoken = new Int16Array(
        bytes.buffer.slice(bytes.byteOffset + 44, bytes.byteOffset + bytes.length - (bytes.length % 2)),
      );
      const loud = (sample: number) => Math.abs(sample) > 350;
      // Cuts the quiet before and after the word, so that its times mark what is heard. If no
      // sample is loud enough, the stretch is empty and the word ends where it starts.
      const heard = spoken.subarray(Math.max(0, spoken.findIndex(loud)), spoken.findLastIndex(loud) + 1);
      // Rounded to milliseconds before the sound is placed, so the written time and the sample
      // agree: 0.6 s is sample 13230.
      const start = Math.round(at * 1000) / 1000;
      sound.set(heard, Math.round(start * rate));
      const end = Math.round((start + heard.length / rate) * 1000) / 1000;
      words.push({ id: `w${words.length}`, text, start, end, speaker: `speaker_${line.seat}`, seat: line.seat });
      // Punctuation earns a longer gap: a word that ends at 1.1 is followed at 1.32 after a full
      // stop, and at 1.15 otherwise.
      at = end + (/[.,?!]$/.test(text) ? 0.22 : 0.05);
    }
    // Comes on top of the gap after the last word, so a line that ends in a full stop is followed
    // by 0.57 s by default.
    at += line.pauseAfter ?? 0.35;
  }
  // The film is cut at 60 s, so later words would stand in the transcript without being heard.
  if (at > 60) throw new Error(`The talk runs ${at.toFixed(1)} s; it must end within 60.`);
  console.log(`The talk ends at ${at.toFixed(1)} s.`);
  const raw = join(folder, 'talk.raw');
  await writeFile(raw, new Uint8Array(sound.buffer));
  // The picture loops without end and the sound buffer is longer than the film, so `-t` sets the
  // length. The zoom grows by 0.0001 a frame, which makes about 1.15 after 1500 frames.
  await ffmpeg(
    ...[
      '-loop',
      '1',
      '-framerate',
      '25',
      '-i',
      join(films, 'talk/assets/room.webp'),
      '-f',
      's16le',
      '-ar',
      String(rate),
      '-ac',
      '1',
      '-i',
      raw,
      '-t',
      '60',
    ],
    ...[
      '-vf',
      "scale=1280:720,zoompan=z='1+0.0001*in':d=1:s=1280x720:fps=25",
      '-c:v',
      'libx264',
      '-preset',
      'slow',
      '-crf',
      '30',
      // As cameras and phones do it: every moment is soon reached.
      '-g',
      '25',
      '-pix_fmt',
      'yuv420p',
    ],
    ...['-c:a', 'aac', '-b:a', '56k', '-movflags', '+faststart', join(films, 'talk/assets/talk.mp4')],
  );
  const sidecar = { audio: 'assets/talk.mp4', language: 'en', words };
  await writeFile(join(films, 'talk/assets/talk.transcript.json'), `${JSON.stringify(sidecar, null, 2)}\n`);
  await rm(folder, { recursive: true });
}

// All four run at once, which works because their temporary files and folders have different
// names.
await Promise.all([makeMusic(), makeLessonSounds(), makeNumberedClip(), makeTalk()]);
