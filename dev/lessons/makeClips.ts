/**
 * Films the clips that lessons show, from the pages that lessons begin with and from solved ones: `npx tsx
 * dev/lessons/makeClips.ts [names]`. They are committed, so that nobody needs to.
 */
import { runFile } from '@vantora/system/process/runFile.ts';
import { cp, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { solveLesson } from './solveLesson.ts';

/**
 * How one clip comes about: the page to begin with, what is done to it, and which part of the film
 * is kept.
 */
interface Clip {
  /** A lesson's beginning, or a page of `explainers`. */
  starter: string;
  /**
   * Gets the whole text of the page and gives back the text to film. Without it the page is filmed
   * as it stands.
   */
  change?: (page: string) => string;
  /** Where it ends, and the moment that stands for it. */
  seconds: number;
  /**
   * In seconds of the finished clip, so it must lie before `seconds`, or there is no frame to
   * take.
   */
  still: number;
}

const repository = join(import.meta.dirname, '../..');
const lessons = join(repository, 'app/resources/lessons');
/**
 * Holds the lesson's id until `makeClip` hands over the page.
 */
const solved = (id: string) => (page: string) => solveLesson(id, page);

/** Three scenes of five seconds are too long for a loop. */
const brisk = (page: string) =>
  page
    .replace('data-duration="15"', 'data-duration="6"')
    .replaceAll('data-duration="5"', 'data-duration="2"')
    .replaceAll(/(data-start="|\}, )(5|10)(?="|\))/g, (_, before: string, at: string) => before + Number(at) * 0.4);

/**
 * The first colour is the ground, and `makeClip` pads this clip with the same `fff3d6`. Change
 * both together, or its sides show a seam.
 */
const restyled = (page: string) =>
  page.replaceAll('#14122b', '#fff3d6').replaceAll('#f4f4f5', '#3a2a12').replaceAll('#6c5ce7', '#e8590c');

/** Lets the eye have the beat, since a clip is silent. */
const withRing = (page: string) =>
  page
    .replace(
      '</style>',
      '#ring { position: absolute; left: 900px; top: 760px; width: 120px; height: 120px; border: 10px solid #6c5ce7; border-radius: 50%; box-sizing: border-box; }\n</style>',
    )
    .replace('<audio', '<div id="ring"></div>\n<audio')
    .replace(
      'tl.set(".word"',
      '[0.952, 2.857, 4.762, 6.667, 8.572].forEach((at) => tl.fromTo("#ring", { scale: 1.25, opacity: 1 }, { scale: 1, opacity: 0.2, duration: 0.5 }, at));\n$&',
    );

/**
 * The key names the two files in `media` and is also what the command line takes.
 */
const clips: Record<string, Clip> = {
  'one-liner': { starter: 'one-liner', seconds: 5, still: 3 },
  brief: { starter: 'raduz-teaser', change: solved('path-0.1-the-brief'), seconds: 6, still: 5 },
  'scenes-restyled': {
    starter: 'launch-three-scenes',
    // `brisk` moves the starts at 5 and 10 to 2 and 4, so three scenes of two seconds fill the six
    // below.
    change: (page) => restyled(brisk(page)),
    seconds: 6,
    still: 5.5,
  },
  'scenes-corrected': {
    starter: 'launch-three-scenes',
    change: (page) => solveLesson('path-0.2-review-and-correct', brisk(page)),
    ...{ seconds: 6, still: 5.5 },
  },
  'sting-even': { starter: 'logo-sting', seconds: 4, still: 2 },
  'sting-broken': { starter: 'logo-sting-broken', seconds: 4, still: 0.48 },
  'sting-good': { starter: 'logo-sting', change: solved('path-1.1-logo-quick-win'), seconds: 4, still: 2 },
  'kicks-on': { starter: 'kick-words', change: withRing, seconds: 10, still: 9 },
  'premium-vague': { starter: 'premium-vague', seconds: 6, still: 5.9 },
  'premium-concrete': {
    starter: 'premium-vague',
    change: solved('path-1.4b-make-it-concrete'),
    ...{ seconds: 6, still: 5.9 },
  },
  'explain-brief': { starter: 'brief.html', seconds: 12, still: 4.6 },
  hook: { starter: 'layer-hook-l3', seconds: 4, still: 3.9 },
};

async function makeClip(name: string, { change = (page) => page, seconds, starter, still }: Clip) {
  const folder = await mkdtemp(join(tmpdir(), 'lesson-clip-'));
  try {
    const page = join(folder, 'index.html');
    // An explainer is a single page, while a starter is a folder, copied whole so that the files
    // beside its page come along.
    if (starter.endsWith('.html')) await cp(join(import.meta.dirname, 'explainers', starter), page);
    else await cp(join(lessons, 'starters', starter), folder, { recursive: true });
    // Only the copy is changed; the starter stays as lessons need it.
    await writeFile(page, change(await readFile(page, 'utf8')));
    const film = join(folder, 'film.mp4');
    await runFile('npx', ['vantora', 'render', folder, '-o', film, '--fps', '24', '--quality', 'high'], {
      cwd: repository,
    });
    const media = join(lessons, 'media');
    await mkdir(media, { recursive: true });
    // `-y` lets a new clip replace the one of the same name.
    const ffmpeg = (...args: string[]) => runFile('ffmpeg', ['-hide_banner', '-loglevel', 'error', '-y', ...args]);
    // The ground of an upright film goes on at its sides.
    const ground = name === 'scenes-restyled' ? '0xfff3d6' : '0x14122b';
    // An upright film of 1080 by 1920 shrinks to 405 by 720 and stands in the middle, with
    // `ground` on both sides.
    const frame = `scale=1280:720:force_original_aspect_ratio=decrease,pad=1280:720:-1:-1:${ground}`;
    const encoder = ['-c:v', 'libx264', '-preset', 'veryslow', '-crf', '26', '-pix_fmt', 'yuv420p'];
    const clip = join(media, `${name}.mp4`);
    // `+faststart` moves the index to the front of the file, so a page can begin to play before
    // all of it has arrived.
    await ffmpeg('-i', film, '-t', String(seconds), '-an', '-vf', frame, ...encoder, '-movflags', '+faststart', clip);
    // The still is taken from the finished clip, not from `film`, so it has the same frame and
    // ground. The clip must be written first.
    await ffmpeg('-ss', String(still), '-i', clip, '-frames:v', '1', '-quality', '80', join(media, `${name}.webp`));
  } finally {
    // Runs after a failure too, so no half-made film stays behind in the temporary folder.
    await rm(folder, { recursive: true, force: true });
  }
}

/**
 * Without names, all clips are made. A name that isn't in `clips` makes nothing.
 */
const wanted = process.argv.slice(2);
// One after the other: a clip that fails ends the run, and those before it are already written.
for (const [name, clip] of Object.entries(clips))
  if (!wanted.length || wanted.includes(name)) await makeClip(name, clip);
