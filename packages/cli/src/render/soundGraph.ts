/** How the film's sounds are put together, as a filter graph for FFmpeg. */
import { isCurved, laneValueAt, type LanePoint } from '@vantora/core/lanes/automation.ts';
import { sourceTimeAt } from '@vantora/core/lanes/rateLane.ts';
import { mixOf } from '@vantora/ffmpeg/mixOf.ts';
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
  channels: number;
}

/** Decoders need a run-up, and seek only roughly. Seconds. */
const RUN_UP = 1;

/** The second of its file from which a clip's input is read: an hour cut into pieces is not decoded anew for each. */
export const readsFrom = ({ loops, mediaStart }: SoundClip) =>
  loops ? 0 : Math.max(0, Math.floor(mediaStart - RUN_UP));

const samplesOf = (seconds: number) => Math.round(seconds * SOUND_RATE);

/** `clips[N]` is input N, read from `readsFrom`. The last label is `[mix]`. */
export function soundGraph(clips: readonly HeardClip[], seconds: number): string {
  const chains: string[] = [];
  const heard: string[] = [];
  for (const [index, id] of [...new Set(clips.map(({ group }) => group?.id))].entries()) {
    const own = clips.filter(({ group }) => group?.id === id);
    const rows = rowsOf(own).map((row, number) => {
      const pieces = row.map((clip, at) => {
        const input = clips.indexOf(clip);
        chains.push(...clipChains(clip, input, samplesOf(clip.start) - samplesOf(row[at - 1]?.end ?? 0)));
        return `[clip${input}]`;
      });
      const label = `[row${index}_${number}]`;
      chains.push(`${pieces.join('')}concat=n=${pieces.length}:v=0:a=1,asetpts=N/SR/TB${label}`);
      return label;
    });
    const { group } = own[0]!;
    if (group)
      chains.push([rows.join('') + mixOf(rows.length), ...levelFilters(group, `g${index}`)].join() + `[group${index}]`);
    heard.push(...(group ? [`[group${index}]`] : rows));
  }
  const end = `apad,atrim=end_sample=${samplesOf(seconds)}`;
  return [...chains, `${heard.join('')}${mixOf(heard.length)},${end}[mix]`].join(';');
}

/** Clips that follow one another are laid end to end: mixing costs by the number of rows, not of clips. */
function rowsOf(clips: readonly HeardClip[]): HeardClip[][] {
  const rows: HeardClip[][] = [];
  for (const clip of clips.toSorted((one, other) => one.start - other.start)) {
    const row = rows.find((one) => samplesOf(one.at(-1)!.end) <= samplesOf(clip.start));
    if (row) row.push(clip);
    else rows.push([clip]);
  }
  return rows;
}

/** Presses down what is louder. Works on four times the samples, since the sound between two of them may be the loudest. */
export function limiter(seconds: number, limitDb: number): string {
  // It looks ahead, which delays all that it lets through.
  const delay = samplesOf(LIMITER_SECONDS);
  const end = samplesOf(seconds) + delay;
  const limit = (10 ** (limitDb / 20)).toFixed(4);
  return [
    `apad,atrim=end_sample=${end},aresample=${4 * SOUND_RATE}`,
    `alimiter=limit=${limit}:level=0:attack=${LIMITER_SECONDS * 1000}`,
    `aresample=${SOUND_RATE},atrim=start_sample=${delay},asetpts=PTS-STARTPTS`,
  ].join();
}

/** An input can only be looped whole. The rest of a file is looped here, and is kept in memory for it. */
function loopOfRest({ loops, mediaStart, looped = 0, rate, start, end }: HeardClip): string {
  if (!loops || mediaStart === 0) return '';
  const longest = samplesOf(looped + sourceTimeAt(rate, end - start)) + 1;
  return `,atrim=start=${time(mediaStart)},asetpts=N/SR/TB,aloop=loop=-1:size=${longest},asetpts=N/SR/TB`;
}

/** One channel is as loud on both sides as a browser plays it; FFmpeg by itself would take 3 dB from it. */
const inStereo = ({ channels }: HeardClip) =>
  channels === 1
    ? 'aformat=sample_fmts=fltp,pan=stereo|c0=c0|c1=c0'
    : 'aformat=sample_fmts=fltp:channel_layouts=stereo';

/** Exactly as many samples as the clip lasts, after `gap` samples of silence. */
function clipChains(clip: HeardClip, input: number, gap: number): string[] {
  const label = `[clip${input}]`;
  const mediaStart = clip.loops ? (clip.looped ?? 0) : clip.mediaStart - readsFrom(clip);
  const { start, end, fadeIn, fadeOut } = clip;
  const length = end - start;
  const filters = [`atrim=duration=${time(length)}`, ...levelFilters(clip, `c${input}`)];
  if (clip.fader) filters.push(...follow(1, clip.fader));
  if (fadeIn > 0) filters.push(`afade=t=in:d=${time(fadeIn)}`);
  if (fadeOut > 0) filters.push(`afade=t=out:st=${time(Math.max(0, length - fadeOut))}:d=${time(fadeOut)}`);
  if (gap > 0) filters.push(`adelay=${gap}S|${gap}S`);
  filters.push('apad', 'asetpts=N/SR/TB', `atrim=end_sample=${gap + samplesOf(end) - samplesOf(start)}`);

  const source = `[${input}:a:${clip.stream}]aresample=${SOUND_RATE}:first_pts=0,${inStereo(clip)}${loopOfRest(clip)}`;
  const part = (from: number, to: number, rate: number) =>
    [`atrim=start=${time(from)}:end=${time(to)}`, 'asetpts=PTS-STARTPTS', ...tempo(rate)].join();
  if (typeof clip.rate === 'number') {
    const played = part(mediaStart, mediaStart + length * clip.rate, clip.rate);
    return [[source, played, ...filters].join() + label];
  }
  const count = Math.max(1, Math.ceil(length / PIECE));
  const at = (piece: number) => mediaStart + sourceTimeAt(clip.rate, (piece * length) / count);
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

/** A line through the lane's points: the first value, and each rise or fall as far as it has come. */
function laneExpression(points: LanePoint[]): string {
  const corners = points.flatMap((point, index) => {
    const span = (points[index + 1]?.t ?? point.t) - point.t;
    const steps = span > 0 && isCurved(point) ? 12 : 1;
    return Array.from({ length: steps }, (_, step) => {
      const t = point.t + (step / steps) * span;
      // Two points at one time are a jump, and the lane tells only the later one's value.
      return { t, v: Math.max(0, step ? laneValueAt({ points }, t)! : point.v) };
    });
  });
  const changes = corners.slice(1).map(({ t, v }, index) => {
    const from = corners[index]!;
    const part = `clip((t-${time(from.t)})/${time(Math.max(1e-6, t - from.t))},0,1)`;
    return v === from.v ? '' : `+(${(v - from.v).toFixed(6)})*${part}`;
  });
  return `max(0,${corners[0]!.v.toFixed(6)}${changes.join('')})`;
}
