/** How the film's sounds are put together, as a filter graph for FFmpeg. */
import { laneValueAt, type LanePoint } from '@vantora/core/lanes/automation.ts';
import { sourceTimeAt } from '@vantora/core/lanes/rateLane.ts';
import type { Level, SoundClip } from '../page/messages.ts';
import { effectFilters } from './soundEffects.ts';

const SOUND_RATE = 48_000;

const LIMITER_SECONDS = 0.005;
/** Loudness follows its lane in steps of this many samples: 5 ms. */
const STEP_SAMPLES = 256;
/** A speed that changes is played in pieces of one speed each. Seconds. */
const PIECE = 0.25;

export interface HeardClip extends SoundClip {
  /** Position of its sound among the file's sounds. */
  stream: number;
}

/** `clips[N]` is input N. The last label is `[mix]`. */
export function soundGraph(clips: readonly HeardClip[], seconds: number): string {
  const chains: string[] = [];
  const heard: string[] = [];
  const groups = new Map<string, { level: Level; labels: string[] }>();
  for (const [input, clip] of clips.entries()) {
    const label = `[clip${input}]`;
    chains.push(...clipChains(clip, input, label));
    if (!clip.group) heard.push(label);
    else {
      const group = groups.get(clip.group.id) ?? { level: clip.group, labels: [] };
      groups.set(clip.group.id, group);
      group.labels.push(label);
    }
  }
  for (const [index, { level, labels }] of [...groups.values()].entries()) {
    chains.push(
      [`${labels.join('')}${together(labels.length)}`, ...levelFilters(level, `g${index}`)].join() + `[group${index}]`,
    );
    heard.push(`[group${index}]`);
  }
  const end = `apad,atrim=end_sample=${Math.round(seconds * SOUND_RATE)}`;
  return [...chains, `${heard.join('')}${together(heard.length)},${end}[mix]`].join(';');
}

/** Presses down what is louder. Works on four times the samples, since the sound between two of them may be the loudest. */
export function limiter(seconds: number, limitDb: number): string {
  // It looks ahead, which delays all that it lets through.
  const delay = Math.round(LIMITER_SECONDS * SOUND_RATE);
  const end = Math.round(seconds * SOUND_RATE) + delay;
  const limit = (10 ** (limitDb / 20)).toFixed(4);
  return [
    `apad,atrim=end_sample=${end},aresample=${4 * SOUND_RATE}`,
    `alimiter=limit=${limit}:level=0:attack=${LIMITER_SECONDS * 1000}`,
    `aresample=${SOUND_RATE},atrim=start_sample=${delay},asetpts=PTS-STARTPTS`,
  ].join();
}

/** Without `normalize` each sound would be divided by their number. */
const together = (count: number) => `amix=inputs=${count}:duration=longest:normalize=0`;

function clipChains(clip: HeardClip, input: number, label: string): string[] {
  const { start, end, fadeIn, fadeOut } = clip;
  const length = end - start;
  const filters = [`atrim=duration=${time(length)}`, ...levelFilters(clip, `c${input}`)];
  if (clip.fader) filters.push(...follow(1, clip.fader));
  if (fadeIn > 0) filters.push(`afade=t=in:d=${time(fadeIn)}`);
  if (fadeOut > 0) filters.push(`afade=t=out:st=${time(Math.max(0, length - fadeOut))}:d=${time(fadeOut)}`);
  filters.push(`adelay=delays=${Math.round(start * SOUND_RATE)}S:all=1`);

  const source = `[${input}:a:${clip.stream}]aresample=${SOUND_RATE},aformat=channel_layouts=stereo`;
  const part = (from: number, to: number, rate: number) =>
    [`atrim=start=${time(from)}:end=${time(to)}`, 'asetpts=PTS-STARTPTS', ...tempo(rate)].join();
  if (typeof clip.rate === 'number') {
    const played = part(clip.mediaStart, clip.mediaStart + length * clip.rate, clip.rate);
    return [[source, played, ...filters].join() + label];
  }
  const count = Math.max(1, Math.ceil(length / PIECE));
  const at = (piece: number) => clip.mediaStart + sourceTimeAt(clip.rate, (piece * length) / count);
  const pieces = Array.from({ length: count }, (_, piece) => piece);
  const names = (kind: string) => pieces.map((piece) => `[${kind}${input}_${piece}]`).join('');
  return [
    `${source},asplit=${count}${names('in')}`,
    ...pieces.map((piece) => {
      const rate = (at(piece + 1) - at(piece)) / (length / count);
      return `[in${input}_${piece}]${part(at(piece), at(piece + 1), rate)}[out${input}_${piece}]`;
    }),
    [`${names('out')}concat=n=${count}:v=0:a=1`, ...filters].join() + label,
  ];
}

const time = (seconds: number) => seconds.toFixed(6);

/** One filter does half the speed at the least. */
function tempo(rate: number): string[] {
  if (Math.abs(rate - 1) < 1e-4) return [];
  return rate < 0.5 ? ['atempo=0.5', ...tempo(rate / 0.5)] : [`atempo=${Math.min(100, rate).toFixed(5)}`];
}

function levelFilters({ gain, lanes, effects }: Level, place: string): string[] {
  const lane = lanes.find(({ target, points }) => target === 'volume' && points.length > 0);
  const volume = lane ? follow(gain, lane.points) : [`volume=${gain}`];
  return [...effectFilters(effects, lanes, place), ...(gain === 1 && !lane ? [] : volume)];
}

const follow = (gain: number, points: LanePoint[]) => [
  `asetnsamples=${STEP_SAMPLES}:p=0`,
  `volume='${gain}*(${laneExpression(points)})':eval=frame`,
];

/** A line through the lane's points: the first value, and after each point its change of slope. */
function laneExpression(points: LanePoint[]): string {
  const times = points.flatMap(({ t, curve, viaX }, index) => {
    const next = points[index + 1];
    const steps = next && (curve !== undefined || viaX !== undefined) ? 12 : 1;
    return Array.from({ length: steps }, (_, step) => t + (step / steps) * ((next?.t ?? t) - t));
  });
  const values = times.map((at) => Math.max(0, laneValueAt({ points }, at) ?? 1));
  let slope = 0;
  const bends = times.map((at, index) => {
    const span = (times[index + 1] ?? at) - at;
    const next = span > 0 ? (values[index + 1]! - values[index]!) / span : 0;
    const bend = next - slope;
    slope = next;
    return `+(${bend.toFixed(6)})*max(0,t-${time(at)})`;
  });
  return `max(0,${values[0]!.toFixed(6)}${bends.join('')})`;
}
