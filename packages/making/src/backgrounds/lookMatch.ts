import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { videoInfo } from '@vantora/ffmpeg/pieces/videoInfo.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { Seconds, Span } from '@vantora/studio-contracts/units.ts';
import { setImmediate as turn } from 'node:timers/promises';

type Channels = [red: number, green: number, blue: number];

/** Of 255. `lo` and `hi`: where the dark and the bright end of a picture begin. `sharp`: how abruptly neighbours differ. */
export interface Levels {
  lo: Channels;
  hi: Channels;
  sharp: number;
}

/** `value × gain + offset` for each channel; `sigma`: how far it is blurred, in pixels of what is measured. */
export interface WindowLook {
  gain: Channels;
  offset: Channels;
  sigma: number;
}

const [width, height] = [320, 180];
const windowSeconds: Seconds = 2;
const mostWindows = 60;
/** So much of a picture is darker than `lo`, and so much brighter than `hi`. */
const ends = 0.02;
/** A flatter picture is a fade or a wall: nothing in it tells what is dark and what is bright. */
const flat = 24;
const mostBlur = 1.5;
/** How wide a sharp edge is, in pixels of what is measured. */
const edge = 0.7;
/** A filter's text is one argument, and systems limit its length. */
const mostSteps = 300;

function frameLevels(rgb: Uint8Array): Levels {
  const counts = [0, 1, 2].map(() => new Uint32Array(256));
  let change = 0;
  for (let at = 0; at < rgb.length; at += 3) {
    for (const [channel, count] of counts.entries()) count[rgb[at + channel]!]!++;
    if (at % (width * 3)) change += (rgb[at + 1]! - rgb[at - 2]!) ** 2;
  }
  const pixels = rgb.length / 3;
  const percentile = (share: number) =>
    counts.map((count) => {
      let seen = 0;
      const value = count.findIndex((of) => (seen += of) >= share * pixels);
      return value === -1 ? 255 : value;
    }) as Channels;
  return { lo: percentile(ends), hi: percentile(1 - ends), sharp: change / pixels };
}

const middle = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0) / values.length;
const each = (of: (channel: number) => number): Channels => [of(0), of(1), of(2)];
const spreadOf = ({ hi, lo }: Levels) => middle(each((channel) => hi[channel]! - lo[channel]!));
const neutral: WindowLook = { gain: [1, 1, 1], offset: [0, 0, 0], sigma: 0 };

/**
 * Brings each window of a background half the way to how the clip was filmed, and all of them to one look: it stays the
 * place that the person has asked for, at its own time of day.
 */
export function levelsMatch(background: readonly Levels[], source: readonly Levels[]): WindowLook[] {
  const first = background.findIndex((levels) => spreadOf(levels) > flat);
  if (first === -1 || source.length === 0) return background.map(() => neutral);
  const known = background.slice(first);
  const half = (of: (levels: Levels) => number) => (middle(known.map(of)) + middle(source.map(of))) / 2;
  const lo = each((channel) => half((levels) => levels.lo[channel]!));
  const hi = each((channel) => half((levels) => levels.hi[channel]!));
  const sharp = middle(source.map((levels) => levels.sharp));
  return background.map((levels, at) => {
    if (at < first) return neutral;
    const gain = each((channel) => {
      const spread = levels.hi[channel]! - levels.lo[channel]!;
      return spread <= 1 ? 1 : Math.min(2, Math.max(0.5, (hi[channel]! - lo[channel]!) / spread));
    });
    // What is brightened shows its edges more.
    const ratio = (levels.sharp * middle(gain) ** 2) / Math.max(sharp, 0.1);
    return {
      gain,
      offset: each((channel) => lo[channel]! - gain[channel]! * levels.lo[channel]!),
      sigma: ratio > 1.2 ? Math.min(mostBlur, edge * Math.sqrt(ratio ** 2 - 1)) : 0,
    };
  });
}

async function levelsIn(file: string, { end, start }: Span, every: Seconds, signal: AbortSignal): Promise<Levels[]> {
  const { output } = await runFfmpeg(
    [
      ...fileInput(file, '-ss', start.toFixed(3), '-t', (end - start).toFixed(3)),
      ...['-an', '-vf', `fps=1/${every.toFixed(3)},scale=${width}:${height}:flags=area,format=rgb24`],
      ...['-f', 'rawvideo', 'pipe:1'],
    ],
    { signal },
  );
  const bytes = width * height * 3;
  const levels: Levels[] = [];
  for (let at = 0; at + bytes <= output.length; at += bytes) {
    levels.push(frameLevels(output.subarray(at, at + bytes)));
    await turn();
  }
  return levels;
}

/** One window's look goes over into the next, so that nobody sees where they meet. */
function lookAt(looks: readonly WindowLook[], place: number): WindowLook {
  const from = looks[Math.min(looks.length - 1, Math.max(0, Math.floor(place)))]!;
  const to = looks[Math.min(looks.length - 1, Math.max(0, Math.floor(place) + 1))]!;
  const share = place < 0 ? 0 : place % 1;
  const between = (a: number, b: number) => a + (b - a) * share;
  return {
    gain: each((channel) => between(from.gain[channel]!, to.gain[channel]!)),
    offset: each((channel) => between(from.offset[channel]!, to.offset[channel]!)),
    sigma: between(from.sigma, to.sigma),
  };
}

/** The settings of both filters at one moment, as commands. */
function commandsOf({ gain, offset, sigma }: WindowLook, scale: number): string {
  const levels = ['r', 'g', 'b'].flatMap((letter, channel) => {
    const [by, add] = [gain[channel]!, offset[channel]! / 255];
    const [from, to] = [Math.max(0, -add / by), Math.min(1, (1 - add) / by)];
    const named = { imin: from, imax: to, omin: from * by + add, omax: to * by + add };
    return Object.entries(named).map(
      ([name, value]) => `colorlevels@c ${letter}${name} ${Math.min(1, Math.max(0, value)).toFixed(4)}`,
    );
  });
  // The filter takes both ways only when each is named, and breaks at 0.
  const blur = Math.max(0.01, sigma * scale).toFixed(3);
  return [...levels, `gblur@b sigma ${blur}`, `gblur@b sigmaV ${blur}`].join(', ');
}

export interface LookWork {
  /** The clip that it will stand behind, and what the film plays of it. */
  source: string;
  span: Span;
  output: string;
  signal: AbortSignal;
}

/** Writes a background with the levels and the softness of the clip before it. It has no sound. */
export async function matchLook(background: string, { output, signal, source, span }: LookWork): Promise<void> {
  const { duration, height: tall } = await videoInfo(background, signal);
  const every = Math.max(windowSeconds, duration / mostWindows);
  const [ours, theirs] = [
    await levelsIn(background, { start: 0, end: duration }, every, signal),
    await levelsIn(source, span, Math.max(windowSeconds, (span.end - span.start) / mostWindows), signal),
  ];
  const looks = levelsMatch(ours, theirs);
  const step = Math.max(0.25, duration / mostSteps);
  const commands = Array.from({ length: Math.ceil(duration / step) }, (_, at) => {
    const look = lookAt(looks, (at * step) / every - 0.5);
    return `${(at * step).toFixed(3)} ${commandsOf(look, tall / height)}`;
  });
  const filters = `sendcmd=c='${commands.join('; ')}',colorlevels@c,gblur@b=sigma=0.01`;
  const coding = ['-an', '-c:v', 'libx264', '-preset', 'faster', '-crf', '16', '-pix_fmt', 'yuv420p'];
  await runFfmpeg([...fileInput(background), '-vf', filters, ...coding, output], { signal });
}
