/*
 * Makes a still of an episode's cut as a data URL, with its title words and, on request, the
 * person cut out of the same frame. `cutPreview` reads the episode, picks a row, has one raw frame
 * read and perhaps matted, and ffmpeg encodes the results. Frame and cut-out are kept as promises
 * by episode object, so that later and simultaneous calls with the same object share the work; a
 * failure drops the entry.
 */
import { pipeInput } from '@vantora/ffmpeg/inputs.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { readFrameRgb } from '@vantora/footage/seams/frames.ts';
import { even } from '@vantora/footage/seams/workingFile.ts';
import type { Frame, SubjectOf } from '@vantora/footage/takes/personMatte.ts';
import type { EpisodeRow, EpisodeRows } from '@vantora/studio-contracts/podcast/episode.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, Seconds } from '@vantora/studio-contracts/units.ts';
import { reelWords } from '../clips/reelWords.ts';
import { readRows } from '../episode/readEpisode.ts';
import { mediaFileOf } from '../mediaFile.ts';

interface Person {
  url: string;
  /** Where the head begins, as a share of the height. */
  crown: number;
}

interface Shot {
  frame: Promise<Frame>;
  /**
   * Absent until a call first brings a `subjectOf`. Null is an answer too, and is kept.
   */
  person?: Promise<Person | null>;
}

/** By cut: the record of another one is another object. */
const shots = new WeakMap<object, Shot>();

/**
 * In pixels. Lower pictures keep their height, for the scale never goes above 1.
 */
const tallest = 720;
/** The speaker has opened their mouth by then. */
const settled: Seconds = 0.8;
const shortest: Seconds = 2;
const fewWords = 3;

/** A picture of the cut to try looks on. `subjectOf`: to cut the person out of it as well. */
export async function cutPreview(project: Folder, subjectOf: SubjectOf | undefined) {
  const episode = await readRows(project);
  if (!episode) throw new Refusal('There is no cut to preview yet.');
  const row = rowToShow(episode);
  if (!row) throw new Refusal('The footage has no picture to preview.');
  // Nothing is awaited between this look and the `set` below, so two calls at once cannot both
  // start reading.
  const shot: Shot = shots.get(episode) ?? { frame: readFrame(project, row) };
  shots.set(episode, shot);
  // Whatever failed is tried again when it is next asked for.
  const forget = () => void shots.delete(episode);
  const frame = await shot.frame.catch((cause: unknown) => {
    forget();
    throw new Refusal('The footage has no picture to preview.', { cause });
  });
  // A cut-out that fails costs only the person, not the still, yet the frame is forgotten with it.
  const person = subjectOf ? await (shot.person ??= cutOut(frame, subjectOf)).catch(() => (forget(), null)) : null;

  // From the word that is being said when the row starts, and on past the row's end.
  const said = episode.words.filter(({ end }) => end > row.start).map(({ text }) => ({ text }));
  const { title, word } = reelWords(said.slice(0, 40));
  return {
    still: await pictureOf(frame, 'rgb24', 'mjpeg'),
    aspect: frame.width / frame.height,
    ...{ title, word, person },
    small: said.slice(0, fewWords).map(({ text }) => text),
  };
}

/** The first that shows somebody for long enough, else the first that shows anything. */
function rowToShow({ rows }: EpisodeRows): EpisodeRow | undefined {
  const pictures = rows.filter(({ join, kind, portrait, split }) => kind === 'video' && !join && !portrait && !split);
  // A seat of 0 counts as somebody, hence the test of the type. The fallback asks for neither a
  // seat nor a length.
  return pictures.find(({ duration, seat }) => typeof seat === 'number' && duration >= shortest) ?? pictures[0];
}

async function readFrame(project: Folder, { crop = null, duration, mediaStart, src }: EpisodeRow): Promise<Frame> {
  const file = await mediaFileOf(project, src);
  const { video } = await probe(file);
  if (!video) throw new Error(`${src} has no picture`);
  // A crop is in shares of the picture; without one the whole counts. Half the height of 2160
  // leaves 1080, which is then scaled by 2/3 to 720.
  const [width, height] = [video.width * (crop?.width ?? 1), video.height * (crop?.height ?? 1)];
  const scale = Math.min(1, tallest / height);
  const size = { width: even(width * scale), height: even(height * scale) };
  const fps = video.frameRate ?? { num: 25, den: 1 };
  // A short row is shown at its middle, so the frame stays inside it: 1 second from 10 gives 10.5,
  // which at 30000/1001 is frame 314.
  const frame = Math.floor(((mediaStart + Math.min(settled, duration / 2)) * fps.num) / fps.den);
  return { ...size, data: await readFrameRgb(file, { frame, fps }, { ...size, crop }) };
}

/** Null where nobody is on the picture. */
async function cutOut(frame: Frame, subjectOf: SubjectOf): Promise<Person | null> {
  const { data, height, width } = frame;
  const matte = await subjectOf(frame, new AbortController().signal);
  // The matte has one byte for each pixel, row by row, so the first hit lies in the topmost row of
  // the person. Fainter edges do not count.
  const top = matte.findIndex((share) => share > 127);
  if (top < 0) return null;
  const seen = new Uint8Array(width * height * 4);
  // Three bytes become four, with the matte as alpha: pixel 2 moves from bytes 6–8 to 8–10, and
  // its alpha is byte 11.
  for (let at = 0; at < width * height; at++) {
    seen.set(data.subarray(at * 3, at * 3 + 3), at * 4);
    seen[at * 4 + 3] = matte[at]!;
  }
  // At 1280×720 a `top` of 231000 is row 180, so the crown is 0.25.
  return {
    url: await pictureOf({ width, height, data: seen }, 'rgba', 'png'),
    crown: Math.round((Math.floor(top / width) / height) * 1000) / 1000,
  };
}

async function pictureOf({ data, height, width }: Frame, pixels: 'rgb24' | 'rgba', codec: 'mjpeg' | 'png') {
  // Raw pixels have no header: size and format must fit `data` exactly.
  const input = pipeInput('-f', 'rawvideo', '-pix_fmt', pixels, '-s', `${width}x${height}`);
  const quality = codec === 'mjpeg' ? ['-q:v', '4'] : [];
  const { output } = await runFfmpeg(
    [...input, '-frames:v', '1', ...quality, '-f', 'image2pipe', '-c:v', codec, 'pipe:1'],
    { input: data },
  );
  return `data:image/${codec === 'mjpeg' ? 'jpeg' : 'png'};base64,${output.toString('base64')}`;
}
