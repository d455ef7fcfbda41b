/*
 * Runs the asked checks on one video file and joins their results under an overall tier. Stream
 * times are probed first, because the picture, offset and loudness checks all build on them. One
 * small grey decode then serves both continuity and cuts. The window narrows the picture and
 * loudness checks, while the offset compares whole streams. A refusal in one check rejects the
 * whole call, so results already found are not returned.
 */
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { videoInfo } from '@vantora/ffmpeg/pieces/videoInfo.ts';
import { askFfprobe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { measureLoudness } from '@vantora/studio-server/media/loudness.ts';
import { findJumps } from './findJumps.ts';

export const videoChecks = ['continuity', 'av_offset', 'loudness', 'cuts'] as const;
export type VideoCheck = (typeof videoChecks)[number];

/** `note`: worth a look. */
type Tier = 'ok' | 'note';
type Measured = { tier: Tier } & Record<string, unknown>;
export type Evidence = { tier: Tier } & Partial<Record<VideoCheck, Measured>>;

/**
 * Without `start` the window begins at 0, without `end` it runs to the end of the file.
 */
interface Window {
  start?: Seconds | undefined;
  end?: Seconds | undefined;
}

/**
 * Starts are relative to the start of the container. A stream's `seconds` is null where the file
 * states no length for it.
 */
interface Lengths {
  seconds: Seconds;
  video: { start: Seconds; seconds: Seconds | null } | null;
  audio: { start: Seconds; seconds: Seconds | null } | null;
}

const longest: Seconds = 120;
/**
 * Holds together with `longest`: at 30 frames a second both end at 120 s, at 60 this one already
 * ends at 60 s.
 */
const mostFrames = 3600;
const width = 96;
/** Picture and sound that lie further apart are seen to. Frames. */
const mostOffset = 2;

/**
 * A loudness at or below this is reported as null, with a note.
 */
const silence = -70;

const round = (value: number) => Math.round(value * 1000) / 1000;
/**
 * With no results at all the answer is `ok`.
 */
const worst = (all: readonly { tier: Tier }[]): Tier => (all.some(({ tier }) => tier === 'note') ? 'note' : 'ok');

interface Probed {
  format?: { start_time?: string; duration?: string };
  streams?: { codec_type?: string; start_time?: string; duration?: string; disposition?: { attached_pic?: number } }[];
}

async function readLengths(file: string, signal: AbortSignal): Promise<Lengths> {
  const what = 'stream=codec_type,start_time,duration:stream_disposition=attached_pic:format=start_time,duration';
  const { format = {}, streams = [] } = (await askFfprobe(file, ['-show_entries', what], signal)) as Probed;
  const zero = Number(format.start_time) || 0;
  const lengthOf = (type: string) => {
    // Cover art is listed as a video stream too, so attached pictures are passed over.
    const stream = streams.find((one) => one.codec_type === type && !one.disposition?.attached_pic);
    if (!stream) return null;
    const seconds = Number(stream.duration);
    return {
      start: round((Number(stream.start_time) || 0) - zero),
      seconds: Number.isFinite(seconds) ? round(seconds) : null,
    };
  };
  return { seconds: Number(format.duration) || 0, video: lengthOf('video'), audio: lengthOf('audio') };
}

async function pictureEvents(file: string, { end, start = 0 }: Window, lengths: Lengths, signal: AbortSignal) {
  const { fps, height, width: wide } = await videoInfo(file, signal);
  // The small allowance absorbs floating-point error: 0.28 * 25 comes out just above 7, and would
  // otherwise be rounded up to frame 8.
  const first = Math.ceil(start * fps - 1e-6);
  const last = Math.min(end ?? Infinity, lengths.seconds);
  if (last - first / fps > longest)
    throw new Refusal(`Check at most ${longest} s of picture at a time: give start and end.`);
  // The end is exclusive: 2 s to 4 s at 25 frames a second is frames 50 to 99, so 50 of them. A
  // start beyond the end gives 0.
  const count = Math.max(0, Math.ceil(last * fps - 1e-6) - first);
  if (count > mostFrames) throw new Refusal(`Check at most ${mostFrames} frames at a time.`);
  // Keeps the proportions at an even height: 1920x1080 becomes 96x54.
  const tall = Math.max(2, 2 * Math.round((width * height) / wide / 2));
  // Aims half a frame early, so that rounding cannot skip the wanted frame. Frame 50 at 25 frames
  // a second is sought at 1.98 s, between frame 49 at 1.96 and frame 50 at 2.00. The start of the
  // picture stream is added on top.
  const seek = first > 0 ? ['-ss', ((lengths.video?.start ?? 0) + (first - 0.5) / fps).toFixed(6)] : [];
  const { output } = await runFfmpeg(
    [
      ...fileInput(file, ...seek),
      ...['-map', '0:v:0', '-frames:v', String(count), '-vf', `scale=${width}:${tall},format=gray`],
      ...['-f', 'rawvideo', 'pipe:1'],
    ],
    { signal },
  );
  // Grey takes one byte a pixel, so this is also the byte length of a picture; an incomplete last
  // one is dropped.
  const size = width * tall;
  const pictures = Array.from({ length: Math.floor(output.length / size) }, (_, at) =>
    output.subarray(at * size, (at + 1) * size),
  );
  if (pictures.length < 3) throw new Refusal(`Only ${pictures.length} frames fall in that window; widen it.`);
  // Frames are counted from the start of the window there, so `first` is added to get those of the
  // file: 3 in a window from frame 50 is frame 53, at 2.12 s.
  const events = findJumps({ width, height: tall, pictures }).map(({ frames, reference, score, type }) => ({
    type,
    at: round((first + frames[0]) / fps),
    frame: first + frames[0],
    ...(type === 'flicker' && { frames: frames.map((frame) => first + frame) }),
    score: round(score),
    reference: round(reference),
  }));
  return { events, fps: round(fps), frames: pictures.length };
}

/**
 * Positive figures mean that the picture begins later, or that the sound ends later. If equally
 * long streams start at 0 for picture and 0.2 for sound, they read -0.2 and 0.2, which is 5 frames
 * at 25 a second and a note. Where a length is unknown only the starts are measured, and the tier
 * is a note regardless.
 */
function offsetOf({ audio, video }: Lengths, fps: number): Measured {
  if (!audio || !video) return { tier: 'note', missing: audio ? 'picture' : 'sound' };
  const before = round(video.start - audio.start);
  const ends = [video, audio].map(({ seconds, start }) => (seconds === null ? null : start + seconds));
  const after = ends[0] === null || ends[1] === null ? null : round(ends[1]! - ends[0]!);
  const frames = Math.max(Math.abs(before), Math.abs(after ?? 0)) * fps;
  return {
    tier: after === null || frames >= mostOffset ? 'note' : 'ok',
    picture_after_sound: before,
    sound_after_picture: after,
    ...(after === null && { unmeasured: "The file names no stream lengths, so the ends weren't compared." }),
    frames: round(frames),
  };
}

async function loudnessOf(file: string, { end, start = 0 }: Window, lengths: Lengths, signal: AbortSignal) {
  if (!lengths.audio) throw new Refusal('The file has no sound.');
  // Window times count from the start of the picture, or of the sound where there is no picture: a
  // start of 1 with a picture that begins at 0.04 is measured from 1.04.
  const mediaStart = (lengths.video ?? lengths.audio).start + start;
  const duration = end === undefined ? null : end - start;
  const read = await measureLoudness(file, { mediaStart, duration, playbackRate: 1 }, signal);
  const integrated = read.integratedLufs > silence ? read.integratedLufs : null;
  const tier: Tier = integrated === null ? 'note' : 'ok';
  return {
    tier,
    integrated_lufs: integrated,
    true_peak_dbfs: Number.isFinite(read.truePeakDbfs) ? read.truePeakDbfs : null,
  };
}

/** Measures a video, so that whoever judges it has facts. Frames and seconds are those of the file. */
export async function checkVideo(
  file: string,
  { checks, signal, ...window }: Window & { checks: readonly VideoCheck[]; signal: AbortSignal },
): Promise<Evidence> {
  const lengths = await readLengths(file, signal);
  const wants = (check: VideoCheck) => checks.includes(check);
  const found: Partial<Record<VideoCheck, Measured>> = {};
  // All that is seen comes from one look at the pictures.
  const seen = wants('continuity') || wants('cuts') ? await pictureEvents(file, window, lengths, signal) : undefined;
  if (seen && wants('continuity')) {
    // Cuts are left out, so an edited video is not marked down for them.
    const events = seen.events.filter(({ type }) => type !== 'cut');
    // `events` has to follow the spread, or the unfiltered list would replace it.
    found.continuity = { ...seen, events, tier: events.length ? 'note' : 'ok' };
  }
  if (seen && wants('cuts'))
    found.cuts = {
      tier: 'ok',
      cuts: seen.events.filter(({ type }) => type === 'cut').map(({ at, frame }) => ({ at, frame })),
    };
  // The 0 for a file without picture is not used, as `offsetOf` answers before it gets to the
  // frame rate.
  if (wants('av_offset')) found.av_offset = offsetOf(lengths, lengths.video ? (await videoInfo(file, signal)).fps : 0);
  if (wants('loudness')) found.loudness = await loudnessOf(file, window, lengths, signal);
  return { tier: worst(Object.values(found)), ...found };
}
