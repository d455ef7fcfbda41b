/** A take gets the colours of the footage that it stands in: those of the face first, which viewers know. */
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { toneMap } from '@vantora/ffmpeg/pictures.ts';
import { probe, type VideoFacts } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { Seconds, Size } from '@vantora/studio-contracts/units.ts';
import { type Face, largestOf, type LookAt } from '../faces/face.ts';
import { matrixOf } from '../seams/frames.ts';
import { encodeTake } from './conformTake.ts';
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

const samples = 5;
const aroundSource: Seconds = 2;
/** Of 255: nobody sees a smaller change, and each encoding costs a little. */
const seen = 1;
const facesAgree = 3;

interface Look {
  face: Histogram;
  background: Histogram;
}

/** Writes the take in the footage's colours to `output`; answers false where it has them already, or nobody is seen. */
export async function matchLook(
  take: string,
  output: string,
  { at, lookAt, signal, source }: { source: string; at: Seconds; lookAt: LookAt; signal: AbortSignal },
): Promise<boolean> {
  const [ours, footage] = [await probe(take, signal), await probe(source, signal)];
  if (!ours.video || !footage.video || footage.video.hdr) return false;
  const [length, end] = [ours.seconds ?? 0, (footage.seconds ?? 0) - 0.1];
  const from = Math.max(0, at - aroundSource);
  const look = (file: string, video: VideoFacts, start: Seconds, until: Seconds) =>
    readLook(file, video, spread(start, Math.max(start, until)), lookAt, signal);
  const taken = await look(take, ours.video, length * 0.05, length * 0.95);
  const filmed = taken && (await look(source, footage.video, from, Math.min(end, at + aroundSource)));
  const tables = filmed && tablesFor(taken, filmed);
  if (!tables) return false;
  const picture = [
    `scale=in_color_matrix=${matrixOf(ours.video)}:flags=accurate_rnd+full_chroma_int`,
    ...['format=rgb24', tablesFilter(tables)],
    ...['scale=out_color_matrix=bt709:out_range=tv:flags=accurate_rnd+full_chroma_int', 'format=yuv420p'],
  ].join(',');
  await encodeTake(take, output, picture, signal);
  return true;
}

const spread = (from: Seconds, to: Seconds) =>
  Array.from({ length: samples }, (_, at) => from + ((to - from) * at) / (samples - 1));

/** The whole picture's tables where they bring the faces together too, else those of the faces. Nothing where neither is seen. */
function tablesFor(take: Look, footage: Look): Tables | undefined {
  const whole = (look: Look) => addHistograms(look.face, look.background);
  const ofAll = matchTables(whole(take), whole(footage));
  const same: Tables = [identity, identity, identity];
  const wanted = meansAfter(same, footage.face);
  const agrees = meansAfter(ofAll, take.face).every((mean, at) => Math.abs(mean - wanted[at]!) <= facesAgree);
  const tables = agrees ? ofAll : matchTables(take.face, footage.face);
  if (tables.some((table) => table.some((value) => !Number.isFinite(value)))) return undefined;
  return changeOf(tables, agrees ? whole(take) : take.face) < seen ? undefined : tables;
}

/** Nothing where no face is found. */
async function readLook(
  file: string,
  video: VideoFacts,
  times: readonly Seconds[],
  lookAt: LookAt,
  signal: AbortSignal,
): Promise<Look | undefined> {
  const look: Look = { face: emptyHistogram(), background: emptyHistogram() };
  let found = false;
  for (const at of times) {
    const seenThere = await lookAt(file, at, signal);
    const face = seenThere && largestOf(seenThere.faces);
    const rgb = face && (await readRgb(file, video, at, seenThere.size, signal));
    if (!rgb) continue;
    found = true;
    count(rgb, seenThere.size, face, look);
  }
  return found ? look : undefined;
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
  return output.length >= width * height * 3 ? output : undefined;
}
