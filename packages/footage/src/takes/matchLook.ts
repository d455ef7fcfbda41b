/** A take gets the colours of the footage that it stands in: those of the face first, which viewers know. */
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { toneMap } from '@vantora/ffmpeg/pictures.ts';
import { probe, type VideoFacts } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import type { Seconds, Size } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { rm } from 'node:fs/promises';
import { type Face, largestOf, type LookAt } from '../faces/face.ts';
import { matrixOf } from '../seams/frames.ts';
import { encodePicture, encodeTake } from './conformTake.ts';
import {
  addHistograms,
  changeOf,
  emptyHistogram,
  type Histogram,
  identity,
  matchTables,
  meansAfter,
  type Tables,
  tablesFilter,
} from './matchTables.ts';
import { type Frame, partedPicture, partFrames, type SubjectOf, writeMatte } from './personMatte.ts';

const samples = 5;
const aroundSource: Seconds = 2;
/** Of 255: nobody sees a smaller change, and each encoding costs a little. */
const seen = 1;
const facesAgree = 3;
/** Of the pixels: a smaller person is nobody, but a mark on the wall. */
const leastPerson = 0.02;
/** A take of ten seconds has a hundred mattes. */
const matteMs = { least: 60_000, perSecond: 20_000 };

/**
 * What the sampled frames of one video add up to. `face` counts the core of the largest face,
 * `background` what lies outside its box, and `frames` keeps the pixels for `partFrames`.
 */
interface Look {
  face: Histogram;
  background: Histogram;
  frames: Frame[];
}

interface LookOptions {
  source: string;
  at: Seconds;
  lookAt: LookAt;
  /** Missing where nothing here tells a person from the room. */
  subjectOf?: SubjectOf | undefined;
  signal: AbortSignal;
}

/** Writes the take in the footage's colours to `output`; answers false where it has them already, or nobody is seen. */
export async function matchLook(take: string, output: string, options: LookOptions): Promise<boolean> {
  const { at, lookAt, signal, source, subjectOf } = options;
  const [ours, footage] = [await probe(take, signal), await probe(source, signal)];
  if (!ours.video || !footage.video || footage.video.hdr) return false;
  // The tenth of a second keeps the last sample off the very end of the footage, where a seek may
  // find no frame.
  const [length, end] = [ours.seconds ?? 0, (footage.seconds ?? 0) - 0.1];
  const from = Math.max(0, at - aroundSource);
  const look = (file: string, video: VideoFacts, start: Seconds, until: Seconds) =>
    readLook(file, video, spread(start, Math.max(start, until)), lookAt, signal);
  // The ends of the take are left out: one of 10 seconds is sampled at 0.5, 2.75, 5, 7.25 and 9.5.
  const taken = await look(take, ours.video, length * 0.05, length * 0.95);
  // With `at` at 1, the window is 0 to 3 seconds of the footage. It is not read where the take
  // showed no face.
  const filmed = taken && (await look(source, footage.video, from, Math.min(end, at + aroundSource)));
  if (!filmed) return false;
  const whole = (look: Look) => addHistograms(look.face, look.background);
  const ofAll = matchTables(whole(taken), whole(filmed));
  const wanted = meansAfter(same, filmed.face);
  // The whole picture's tables where they bring the faces together too.
  const agrees = meansAfter(ofAll, taken.face).every((mean, at) => Math.abs(mean - wanted[at]!) <= facesAgree);
  // If the whole picture's tables bring the face's mean red to 158 and the footage has 160, they
  // serve for everything. At 155 the difference of 5 is too much, and the tables come from the
  // faces alone.
  const tables = agrees ? ofAll : matchTables(taken.face, filmed.face);
  if (tables.some((table) => table.some((value) => !Number.isFinite(value)))) return false;

  const before = `scale=in_color_matrix=${matrixOf(ours.video)}:flags=accurate_rnd+full_chroma_int,format=rgb24`;
  const after = 'scale=out_color_matrix=bt709:out_range=tv:flags=accurate_rnd+full_chroma_int,format=yuv420p';
  if (!agrees && subjectOf) {
    // `same` itself has to go in here, since `partedLook` asks by reference whether the person
    // changes.
    const person = changeOf(tables, taken.face) < seen ? same : tables;
    // A take of 2 seconds gets the least, 60 seconds; one of 10 gets 200.
    const limit = timeLimit(Math.max(matteMs.least, length * matteMs.perSecond));
    const parted = { before, after, person, subjectOf, video: ours.video, signal: AbortSignal.any([signal, limit]) };
    try {
      const made = await partedLook(take, output, { taken, filmed }, parted);
      // False ends it here, as neither person nor room needs a change; undefined goes on to one
      // set of tables for the whole picture.
      if (made !== undefined) return made;
    } catch (failure) {
      // A stop by the caller is thrown on. Running out of `limit` is only noted, and the face's
      // tables then go over the whole picture.
      signal.throwIfAborted();
      noteError(limit.aborted ? new Error('The person matte ran out of its time.') : failure, 'takeLook');
    }
  }
  // Measured on the pixels that the tables were made from, so face tables that barely move the
  // face are not worth an encoding.
  if (changeOf(tables, agrees ? whole(taken) : taken.face) < seen) return false;
  await encodeTake(take, output, [before, tablesFilter(tables), after].join(','), signal);
  return true;
}

const same: Tables = [identity, identity, identity];

interface Parting {
  /** The filters around those of the colours. */
  before: string;
  after: string;
  person: Tables;
  subjectOf: SubjectOf;
  video: VideoFacts;
  signal: AbortSignal;
}

/** The person and the room get colours of their own. Answers nothing where nobody can be told from the room. */
async function partedLook(
  take: string,
  output: string,
  { filmed, taken }: { taken: Look; filmed: Look },
  { after, before, person, signal, subjectOf, video }: Parting,
): Promise<boolean | undefined> {
  const [ours, theirs] = [
    await partFrames(taken.frames, subjectOf, signal),
    await partFrames(filmed.frames, subjectOf, signal),
  ];
  // The smaller share decides, because tables need pixels from both sides: 0.3 in the take and
  // 0.01 in the footage is too little.
  if (Math.min(ours.personShare, theirs.personShare) < leastPerson) {
    noteError(new Error('The person matte found no person in the frames.'), 'takeLook');
    return undefined;
  }
  // The person's tables were made from the faces; those of the room come from the pixels that the
  // mattes leave out.
  const matched = matchTables(ours.room, theirs.room);
  const room = changeOf(matched, ours.room) < seen ? same : matched;
  if (person === same && room === same) return false;
  const matte = `${output}.matte.mkv`;
  try {
    await writeMatte(take, matte, { looks: await toneMap(take, video), signal, subjectOf, video });
    const graph = partedPicture(video, { person, room }, { before, after });
    // The order counts: the graph reads the take as input 0 and the matte as input 1, and the
    // sound is mapped from the first file.
    await encodePicture([take, matte], output, ['-filter_complex', graph, '-map', '[out]'], signal);
  } finally {
    await rm(matte, { force: true });
  }
  return true;
}

/**
 * Both ends are included, so equal ends give the same second five times.
 */
const spread = (from: Seconds, to: Seconds) =>
  Array.from({ length: samples }, (_, at) => from + ((to - from) * at) / (samples - 1));

/** Nothing where no face is found. */
async function readLook(
  file: string,
  video: VideoFacts,
  times: readonly Seconds[],
  lookAt: LookAt,
  signal: AbortSignal,
): Promise<Look | undefined> {
  const look: Look = { face: emptyHistogram(), background: emptyHistogram(), frames: [] };
  for (const at of times) {
    const seenThere = await lookAt(file, at, signal);
    const face = seenThere && largestOf(seenThere.faces);
    // Read at the size that `lookAt` gave with its faces, so that the face's box fits these
    // pixels.
    const rgb = face && (await readRgb(file, video, at, seenThere.size, signal));
    if (!rgb) continue;
    look.frames.push({ ...seenThere.size, data: rgb });
    count(rgb, seenThere.size, face, look);
  }
  return look.frames.length > 0 ? look : undefined;
}

/** Skin, without hair and what stands behind it. */
const coreOf = ({ h, w, x, y }: Face) => ({
  left: x + w * 0.2,
  right: x + w * 0.8,
  top: y + h * 0.25,
  bottom: y + h * 0.85,
});

function count(rgb: Uint8Array, { width, height }: Size, face: Face, look: Look): void {
  const { bottom, left, right, top } = coreOf(face);
  const isFace = (x: number, y: number) => x >= face.x && x < face.x + face.w && y >= face.y && y < face.y + face.h;
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) {
      const isCore = x >= left && x < right && y >= top && y < bottom;
      // A face 100 wide and 200 high at 50, 40 has its core from 70 to 130 across and 90 to 210
      // down. The rest of its box counts as neither face nor background.
      if (!isCore && isFace(x, y)) continue;
      const [red, green, blue] = isCore ? look.face : look.background;
      const at = (y * width + x) * 3;
      red[rgb[at]!]!++;
      green[rgb[at + 1]!]!++;
      blue[rgb[at + 2]!]!++;
    }
}

async function readRgb(file: string, video: VideoFacts, at: Seconds, { width, height }: Size, signal: AbortSignal) {
  const toned = await toneMap(file, video);
  const matrix = toned.length ? 'bt709' : matrixOf(video);
  const picture = [...toned, `scale=${width}:${height}:in_color_matrix=${matrix}`, 'format=rgb24'].join(',');
  const { output } = await runFfmpeg(
    [
      ...fileInput(file, '-ss', Math.max(0, at).toFixed(4)),
      ...['-an', '-frames:v', '1', '-vf', picture, '-f', 'rawvideo', 'pipe:1'],
    ],
    { signal },
  );
  // Fewer bytes than a whole frame, as after a seek past the end, make `readLook` leave out this
  // sample.
  return output.length >= width * height * 3 ? output : undefined;
}
