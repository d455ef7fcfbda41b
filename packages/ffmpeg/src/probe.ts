import { stat } from 'node:fs/promises';
import { resolve } from 'node:path';

import type { FrameRate } from '@vantora/studio-contracts/exports/frameRate.ts';
import { RunFailure, runFile } from '@vantora/system/process/runFile.ts';

import { MediaFailure, reasonFrom, whyFailed } from './failure.ts';
import { findTool } from './findTool.ts';
import { probeInput } from './inputs.ts';

export interface MediaFacts {
  /** Null where the container does not say. */
  seconds: number | null;
  /** Bits per second of the whole file; 0 when unknown. */
  bitrate: number;
  /** FFmpeg's names for the container: `mov`, `mp4`. */
  containers: string[];
  /** The picture that speaks for the file; a cover is none. */
  video: VideoFacts | null;
  /** The sound that is marked as default where there are several, else the first. */
  audio: AudioFacts | null;
  audioStreams: AudioFacts[];
}

export interface VideoFacts {
  /** Position among all streams, for `-map 0:INDEX`. */
  index: number;
  codec: string;
  profile: string;
  /** As the film shows it: turned upright, pixels made square. */
  width: number;
  height: number;
  /** As it is stored. */
  codedWidth: number;
  codedHeight: number;
  /** Degrees clockwise by which the stored picture is turned to show it: 0, 90, 180 or 270. */
  rotation: number;
  /** Null for a still picture. */
  frameRate: FrameRate | null;
  variableFrameRate: boolean;
  /** Where the container counts them. */
  frames?: number;
  seconds: number | null;
  bitrate: number;
  pixelFormat: string;
  bitDepth: number;
  hasAlpha: boolean;
  colour: { space: string; transfer: string; primaries: string; range: string };
  /** Null for the normal range. */
  hdr: 'pq' | 'hlg' | 'unknown' | null;
}

interface AudioFacts {
  index: number;
  /** Position among the sounds, for `-map 0:a:NUMBER`. */
  number: number;
  codec: string;
  channels: number;
  sampleRate: number;
  seconds: number | null;
}

/** One question to ffprobe about one file: the parsed answer to `options`, such as `'-show_entries', 'format=duration'`. */
export async function askFfprobe(file: string, options: readonly string[], signal?: AbortSignal): Promise<unknown> {
  try {
    const args = ['-v', 'error', '-of', 'json', ...options, ...probeInput(file)];
    const { stdout } = await runFile(findTool('ffprobe'), args, { signal, timeoutMs: 30_000 });
    return JSON.parse(stdout);
  } catch (failure) {
    if (!(failure instanceof RunFailure)) throw failure;
    const { reason, code, stderr } = failure;
    const kind = reason === 'timeout' ? 'silent' : reason === 'exit' ? reasonFrom(stderr, code) : 'missing';
    const words = (reason === 'exit' && whyFailed(stderr, [resolve(file)])) || failure.message;
    throw new MediaFailure(`This could not be read: ${words}`, { reason: kind, code, log: stderr, cause: failure });
  }
}

const known = new Map<string, MediaFacts>();
const mostKnown = 1000;
/** A write shows in a file's time only after the disk's next tick. */
const tickMs = 50;

/** What a media file holds, asked once for each state of it. Fails with a `MediaFailure` when it is none. */
export async function probe(file: string, signal?: AbortSignal): Promise<MediaFacts> {
  signal?.throwIfAborted();
  const state = await stateOf(file);
  const before = known.get(state ?? '');
  if (before) return before;
  const facts = readFacts((await askFfprobe(file, ['-show_format', '-show_streams'], signal)) as Answer);
  if (state === undefined) return facts;
  known.set(state, facts);
  if (known.size > mostKnown) known.delete(known.keys().next().value!);
  return facts;
}

/** Nothing while it is being written. */
async function stateOf(file: string): Promise<string | undefined> {
  const facts = await stat(file, { bigint: true }).catch(() => undefined);
  if (!facts || Date.now() - Number(facts.ctimeNs / 1_000_000n) <= tickMs) return undefined;
  return [resolve(file), facts.ino, facts.size, facts.mtimeNs, facts.ctimeNs].join(':');
}

interface Answer {
  format?: { format_name?: string; duration?: string; bit_rate?: string; tags?: Record<string, string> };
  streams?: Stream[];
}

type Stream = Record<string, unknown> & {
  index: number;
  disposition?: Record<string, number>;
  tags?: Record<string, string | undefined>;
  side_data_list?: Record<string, unknown>[];
};

export function readFacts({ format = {}, streams = [] }: Answer): MediaFacts {
  const containers = format.format_name?.split(',') ?? [];
  const brand = format.tags?.major_brand ?? '';
  const still = /^(avif|heic|heix|mif1)/.test(brand) || containers.some((name) => /^image2$|_pipe$/.test(name));
  const picture = streams.find((stream) => stream.codec_type === 'video' && !stream.disposition?.attached_pic);
  const sounds = streams.filter((stream) => stream.codec_type === 'audio' && Number(stream.channels) > 0);
  const audioStreams = sounds.map((stream, number) => readAudio(stream, number));
  const first = Math.max(
    0,
    sounds.findIndex((stream) => stream.disposition?.default),
  );
  return {
    seconds: still ? null : positive(format.duration),
    bitrate: positive(format.bit_rate) ?? 0,
    containers,
    video: picture ? readVideo(picture, still) : null,
    audio: audioStreams[first] ?? null,
    audioStreams,
  };
}

function readAudio(stream: Stream, number: number): AudioFacts {
  return {
    index: stream.index,
    number,
    codec: text(stream.codec_name),
    channels: Number(stream.channels),
    sampleRate: positive(stream.sample_rate) ?? 0,
    seconds: positive(stream.duration),
  };
}

function readVideo(stream: Stream, still: boolean): VideoFacts {
  const codedWidth = Number(stream.width) || 0;
  const codedHeight = Number(stream.height) || 0;
  const rotation = rotationOf(stream);
  const [pixelWidth = 0, pixelHeight = 0] = text(stream.sample_aspect_ratio).split(':').map(Number);
  const shownWidth =
    pixelWidth > 0 && pixelHeight > 0 ? Math.round((codedWidth * pixelWidth) / pixelHeight) : codedWidth;
  const [width, height] = rotation % 180 === 0 ? [shownWidth, codedHeight] : [codedHeight, shownWidth];
  const nominal = fraction(stream.r_frame_rate);
  const average = fraction(stream.avg_frame_rate);
  const pixelFormat = text(stream.pix_fmt);
  const colour = {
    space: text(stream.color_space),
    transfer: text(stream.color_transfer),
    primaries: text(stream.color_primaries),
    range: text(stream.color_range),
  };
  return {
    index: stream.index,
    codec: text(stream.codec_name),
    profile: text(stream.profile),
    width,
    height,
    codedWidth,
    codedHeight,
    rotation,
    frameRate: still ? null : (nominal ?? average),
    variableFrameRate: !still && variesMuch(nominal, average),
    frames: positive(stream.nb_frames) ?? undefined,
    seconds: still ? null : positive(stream.duration),
    bitrate: positive(stream.bit_rate) ?? 0,
    pixelFormat,
    bitDepth: positive(stream.bits_per_raw_sample) ?? (Number(/p(9|1[0-6])(le|be)?$/.exec(pixelFormat)?.[1]) || 8),
    hasAlpha: hasAlpha(stream, pixelFormat),
    colour,
    hdr: hdrOf(colour),
  };
}

/** ffprobe counts the display matrix against the clock, the older tag with it. */
function rotationOf(stream: Stream) {
  const matrix = stream.side_data_list?.find((data) => data.rotation !== undefined)?.rotation;
  const clockwise = matrix === undefined ? Number(stream.tags?.rotate ?? 0) : -Number(matrix);
  return (((Math.round(clockwise / 90) * 90) % 360) + 360) % 360;
}

function hasAlpha(stream: Stream, pixelFormat: string) {
  // WebM keeps the alpha beside a picture that is reported without it.
  const tagged = Object.entries(stream.tags ?? {}).some(
    ([name, value]) => name.toLowerCase() === 'alpha_mode' && value === '1',
  );
  return tagged || /^(yuva|rgba|argb|bgra|abgr|gbrap|ya\d|ayuv)/i.test(pixelFormat);
}

function hdrOf({ space, transfer, primaries }: VideoFacts['colour']): VideoFacts['hdr'] {
  if (transfer === 'smpte2084') return 'pq';
  if (transfer === 'arib-std-b67') return 'hlg';
  return `${space} ${primaries}`.includes('bt2020') ? 'unknown' : null;
}

function variesMuch(nominal: FrameRate | null, average: FrameRate | null) {
  if (!nominal || !average) return false;
  const [a, b] = [nominal.num / nominal.den, average.num / average.den];
  return Math.abs(a - b) > 0.1 * Math.max(a, b);
}

function fraction(value: unknown): FrameRate | null {
  const [num = 0, den = 1] = text(value).split('/').map(Number);
  return num > 0 && den > 0 ? { num, den } : null;
}

function positive(value: unknown): number | null {
  const number = Number(value);
  return Number.isFinite(number) && number > 0 ? number : null;
}

function text(value: unknown): string {
  return typeof value === 'string' ? value : '';
}
