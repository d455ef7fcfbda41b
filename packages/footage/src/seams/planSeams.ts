import type { FrameRate } from '@vantora/studio-contracts/exports/frameRate.ts';
import type { Box, ProjectPath, Seconds, Size, Span } from '@vantora/studio-contracts/units.ts';
import { createHash } from 'node:crypto';
import type { CutEdge, TimelineClip } from './cutEdges.ts';

interface SourceFrame {
  rel: ProjectPath;
  frame: number;
  /** Of the file's content. */
  id: string;
}

/** Frames that lead from one side of a cut to the other. */
export interface Seam {
  /** Names its file: the same frames have the same key. */
  key: string;
  start: Seconds;
  /** The last frame before the blended ones, and the first one after them. */
  a: SourceFrame & { fps: FrameRate };
  b: SourceFrame & { fps: FrameRate };
  crop: Box | null;
  fps: FrameRate;
  frames: number;
  track: number;
  /** Numbers of the words that are said while they show. */
  overWords: number[];
  /** The cut itself: the last frame before it and the first one after it. */
  cut: [SourceFrame, SourceFrame];
}

type HardReason =
  | 'too short'
  | 'by hand'
  | 'another camera'
  | 'something else shows'
  | 'unknown file'
  | 'another cut is too close'
  | 'the clip is too short';

export interface HardCut {
  at: Seconds;
  why: HardReason;
}

interface SeamOrder extends Size {
  /** How long a blend lasts at most. */
  span: Seconds;
  /** On the film's clock. */
  words: readonly Span[];
  model: string;
  fps: FrameRate;
  ids: ReadonlyMap<ProjectPath, string>;
  /** Cuts that the person wants to stay hard. */
  hand?: readonly Seam['cut'][];
}

/** Fewer than twice as many frames are no transition but a flicker. */
const minHalf = 2;
/** A blend begins a moment early, so that its first frame shows for the whole of its time. */
const lead: Seconds = 0.0005;

export function planSeams(edges: readonly CutEdge[], order: SeamOrder): { seams: Seam[]; hard: HardCut[] } {
  const { fps, hand = [], height, ids, model, span, width, words } = order;
  const rate = fps.num / fps.den;
  const half = Math.round((span * Math.round(rate)) / 2);
  const [seams, hard]: [Seam[], HardCut[]] = [[], []];
  if (half <= 0) return { seams, hard };
  let lastEnd = -1;

  for (const edge of edges) {
    const at = edge.at / 1e6;
    const usable = Math.min(half, Math.floor(wordRoom(words, at) * rate + 1e-6));
    const frames = 2 * Math.max(usable, minHalf);
    const boundary = Math.round((edge.at * fps.num) / (fps.den * 1e6));
    const first = boundary - frames / 2;
    const [before, after] = [first - 1, first + frames];
    const why =
      edgeCheck(edge, ids, { from: (before * 1e6) / rate, to: ((after + 1) * 1e6) / rate }) ??
      (usable < minHalf ? 'too short' : seamCheck(edge, before, after, rate, lastEnd));
    if (why) {
      hard.push({ at, why });
      continue;
    }
    const [out, next] = [edge.out!, edge.in!];
    const frameOf = (clip: TimelineClip, frame: number): SourceFrame => {
      const second = clip.mediaStart + frame / rate - clip.start;
      // What shows is the last frame that began before; half a frame keeps rounding out of it.
      const number = Math.max(0, Math.floor(((second + 0.25 / rate) * clip.fps.num) / clip.fps.den));
      return { rel: clip.rel, frame: number, id: ids.get(clip.rel)! };
    };
    const cut: Seam['cut'] = [frameOf(out, boundary - 1), frameOf(next, boundary)];
    if (hand.some((one) => JSON.stringify(one) === JSON.stringify(cut))) {
      hard.push({ at, why: 'by hand' });
      continue;
    }
    const [a, b] = [
      { ...frameOf(out, before), fps: out.fps },
      { ...frameOf(next, after), fps: next.fps },
    ];
    const crop = out.crop ?? null;
    const named = [a.id, a.frame, b.id, b.frame, crop, fps, frames, width, height, model];
    lastEnd = after;
    seams.push({
      key: createHash('sha256').update(JSON.stringify(named)).digest('hex').slice(0, 24),
      start: Math.max(0, first / rate - lead),
      ...{ a, b, crop, fps, frames, cut },
      track: out.track,
      overWords: [...words.keys()].filter(
        (index) => words[index]!.start < after / rate && words[index]!.end > first / rate,
      ),
    });
  }
  return { seams, hard };
}

/** `shown`: while the blend is seen, in microseconds. */
function edgeCheck(
  { out, in: next, rivals }: CutEdge,
  ids: SeamOrder['ids'],
  shown: { from: number; to: number },
): HardReason | undefined {
  if (!out || !next || out.rel !== next.rel || JSON.stringify(out.crop) !== JSON.stringify(next.crop))
    return 'another camera';
  if (rivals.some(({ from, to }) => from < shown.to && to > shown.from)) return 'something else shows';
  return ids.has(out.rel) ? undefined : 'unknown file';
}

/** Both frames that a blend leads between must be seen in the film, and no other blend may hold them. */
function seamCheck(
  { out, in: next }: CutEdge,
  before: number,
  after: number,
  rate: number,
  lastEnd: number,
): HardReason | undefined {
  if (before <= lastEnd) return 'another cut is too close';
  const isSeen = before / rate >= out!.start - 1e-6 && (after + 1) / rate <= next!.end + 1e-6;
  return isSeen ? undefined : 'the clip is too short';
}

/** A mouth that moves otherwise than its word gives the blend away: it may reach to the middle of the words beside it. */
function wordRoom(words: readonly Span[], at: Seconds): Seconds {
  return words.reduce((room, { start, end }) => Math.min(room, Math.abs((start + end) / 2 - at)), Infinity);
}
