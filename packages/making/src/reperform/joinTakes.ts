/*
 * Builds one ffmpeg filter graph that lays takes end to end on the plan's frames and puts the
 * source's sound under them. `planSeams` cuts the pieces into segments, where neighbours in the
 * same shot share `seamFrames` frames. `blendSeams` tries to make a clip for each such overlap; if
 * one fails, all seams dissolve instead. Either way the clip has the same number of frames, and
 * segments of different shots are joined by a hard cut.
 */
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { dissolve } from '@vantora/ffmpeg/pieces/dissolve.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { Seconds, Size } from '@vantora/studio-contracts/units.ts';
import { replaceWhole } from '@vantora/system/files/writeWhole.ts';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { blendSeam } from './blendSeam.ts';
import { type PieceCut, planRate, secondsOf, type Stretch } from './planFrames.ts';
import { readSignature } from './signature.ts';
import { type PickedTake, planSeams, seamFrames, type Segment } from './seamPlan.ts';

/**
 * The part of the source that gives the sound. `seconds` is also the length the finished clip is
 * cut to.
 */
export interface SourceStretch {
  file: string;
  start: Seconds;
  seconds: Seconds;
}

interface JoinOrder {
  pieces: readonly PieceCut[];
  shots: readonly Stretch[];
  /** By the name of its piece. */
  picked: ReadonlyMap<string, PickedTake>;
  /** Gives the sound. */
  source: SourceStretch;
  output: string;
  signal: AbortSignal;
  /** Makes up the frames of a seam. */
  blend?: typeof blendSeam;
}

/** A shot that stays as it was filmed. */
const isKept = (name: string): boolean => /^K\d+$/.test(name);

/**
 * One clip out of takes whose stretches overlap: no seam shows inside a shot, and the source's own cuts stay hard. Answers how
 * the seams were made.
 */
export async function joinTakes({
  blend = blendSeam,
  output,
  picked,
  pieces,
  shots,
  signal,
  source,
}: JoinOrder): Promise<string> {
  const signed = await Promise.all(
    pieces.map(async (piece) => {
      const take = picked.get(piece.name)!;
      const seconds = secondsOf(piece.end - piece.start) + 0.5;
      // A signature is only needed to place a seam, so a piece that is alone in its shot is not
      // read and gets an empty one.
      const hasSeam = pieces.some(({ name, shot }) => shot === piece.shot && name !== piece.name);
      return { ...piece, ...take, signature: hasSeam ? await readSignature(take.file, { seconds }, signal) : [] };
    }),
  );
  const segments = planSeams(signed, shots);
  // The first made take decides the frame size; a kept shot does so only if there is nothing else.
  const { video } = await probe((segments.find(({ name }) => !isKept(name)) ?? segments[0]!).file, signal);
  // yuv420p needs even sides: a width of 855 becomes 854.
  const size = { width: 2 * Math.floor(video!.width / 2), height: 2 * Math.floor(video!.height / 2) };
  const folder = await mkdtemp(join(tmpdir(), 'vna-seams-'));
  try {
    const blends = await blendSeams(segments, blend, { folder, picture: fitted(size), signal, size });
    const isBlended = typeof blends !== 'string';
    const { chains, inputs } = isBlended ? blendedChains(segments, blends, size) : dissolvedChains(segments, size);
    const length = source.seconds.toFixed(4);
    // The source is the last input, so its index equals `inputs.length`: with three segments and
    // one blend it is 4. The `?` lets a source without sound pass. `-f mp4` names the format,
    // whatever the temporary file is called.
    await replaceWhole(output, (temporary) =>
      runFfmpeg(
        [
          ...inputs.flatMap((file) => fileInput(file)),
          ...fileInput(source.file, '-ss', source.start.toFixed(4), '-t', length),
          ...['-filter_complex', chains.join(';'), '-map', '[out]', '-map', `${inputs.length}:a:0?`, '-t', length],
          ...['-c:v', 'libx264', '-crf', '16', '-pix_fmt', 'yuv420p', '-c:a', 'aac', '-b:a', '192k'],
          ...['-movflags', '+faststart', '-f', 'mp4', temporary],
        ],
        { signal },
      ),
    );
    return isBlended ? (blends.size ? 'interpolated' : 'none') : `dissolved (${blends})`;
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

/**
 * For the first segment there is no neighbour, so the comparison with undefined gives false.
 */
const follows = (segments: readonly Segment[], at: number) => segments[at - 1]?.shot === segments[at]!.shot;

/** By the place of the second segment; or why none could be made: the takes dissolve then. */
async function blendSeams(
  segments: readonly Segment[],
  blend: typeof blendSeam,
  how: Parameters<typeof blendSeam>[2],
): Promise<Map<number, string> | string> {
  const blends = new Map<number, string>();
  // It is all or nothing: one failed seam discards the blends already made, and the reason is
  // returned in place of the map.
  try {
    for (const [at, segment] of segments.entries())
      if (follows(segments, at)) blends.set(at, await blend(segments[at - 1]!, segment, how));
    return blends;
  } catch (failure) {
    // A cancelled run also lands here and must not be taken for a blend that failed, or the join
    // would go on with dissolves.
    how.signal.throwIfAborted();
    return String(failure instanceof Error ? failure.message : failure).split('\n')[0]!;
  }
}

const fitted = ({ height, width }: Size) =>
  `scale=${width}:${height}:force_original_aspect_ratio=decrease,pad=${width}:${height}:(ow-iw)/2:(oh-ih)/2,setsar=1`;
const named = 'setparams=range=tv:color_primaries=bt709:color_trc=bt709:colorspace=bt709';
/** Fine grain over all of it hides what is left of the seams. */
const finished = 'gradfun=strength=1.6:radius=20,noise=alls=5:allf=t+u,format=yuv420p[out]';

/** Exactly the frames of a segment: where the take has none, its first or last one stands. */
function segmentChain({ from, offset, start, to }: Segment, at: number, size: Size): string {
  // The take's own frame at which the segment begins. With a piece that starts at 30, a segment
  // from 45 and an offset of 2 it is 17. At -3 the first frame is repeated three times in front.
  const first = from - start + offset;
  const length = to - from;
  // `fps` comes first so that `trim` counts plan frames, not the take's. `tpad` then adds more
  // copies of the last frame than can be needed, and the second `trim` cuts to the exact length.
  return [
    `[${at}:v]fps=${planRate}`,
    `trim=start_frame=${Math.max(0, first)}`,
    'setpts=PTS-STARTPTS',
    ...(first < 0 ? [`loop=loop=${-first}:size=1:start=0`, `setpts=N/(${planRate}*TB)`] : []),
    fitted(size),
    `format=yuv420p,${named}`,
    `tpad=stop_mode=clone:stop=${length}`,
    `trim=end_frame=${length}`,
    `setpts=PTS-STARTPTS,fps=${planRate}[s${at}]`,
  ].join();
}

interface Chains {
  inputs: string[];
  chains: string[];
}

function dissolvedChains(segments: readonly Segment[], size: Size): Chains {
  const chains = segments.map((segment, at) => segmentChain(segment, at, size));
  const shots: string[] = [];
  // Frames in the current shot so far, since a fade's offset counts from the start of that shot.
  // If `seamFrames` were 4, segments of 40 and 48 would fade at frame 36 and make 84.
  let length = 0;
  for (const [at, { from, to }] of segments.entries()) {
    if (follows(segments, at)) {
      const fade = { offset: secondsOf(length - seamFrames), seconds: secondsOf(seamFrames) };
      // The joined result takes the place of its first part, so a third piece of the shot fades
      // into both.
      chains.push(dissolve([shots.pop()!, `s${at}`], `x${at}`, fade));
      shots.push(`x${at}`);
      length += to - from - seamFrames;
    } else {
      shots.push(`s${at}`);
      length = to - from;
    }
  }
  return { inputs: segments.map(({ file }) => file), chains: [...chains, concatenated(shots)] };
}

function blendedChains(segments: readonly Segment[], blends: ReadonlyMap<number, string>, size: Size): Chains {
  const inputs = segments.map(({ file }) => file);
  const chains: string[] = [];
  const parts: string[] = [];
  for (const [at, segment] of segments.entries()) {
    const blend = blends.get(at);
    if (blend !== undefined) {
      // Blends are added behind the segments' files, so segment `at` stays input `at`. `push`
      // returns the new length, one more than the index.
      chains.push(`[${inputs.push(blend) - 1}:v]setsar=1,format=yuv420p,${named},setpts=PTS-STARTPTS[b${at}]`);
      parts.push(`b${at}`);
    }
    // The blend stands for what the two have in common.
    const from = segment.from + (blend === undefined ? 0 : seamFrames);
    // Both neighbours give up the shared frames and the blend fills them once: with 4 shared, 40
    // and 48 become 36 + 4 + 44 = 84, as when dissolving.
    const to = segment.to - (blends.has(at + 1) ? seamFrames : 0);
    // A segment wholly covered by its seams has no frames left to hand to `concat`.
    if (from >= to) continue;
    chains.push(segmentChain({ ...segment, from, to }, at, size));
    parts.push(`s${at}`);
  }
  return { inputs, chains: [...chains, concatenated(parts)] };
}

/**
 * The parts must be in order of time. Times are rewritten from the frame number, so no gap or
 * rounding is carried over from the parts.
 */
const concatenated = (parts: readonly string[]) =>
  `${parts.map((part) => `[${part}]`).join('')}concat=n=${parts.length}:v=1:a=0,setpts=N/(${planRate}*TB),fps=${planRate},${finished}`;
