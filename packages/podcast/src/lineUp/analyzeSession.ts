/*
 * Turns a folder of camera and recorder files into one session in which each placed file has its
 * time. Sounds that the episode can play become the sources; the cameras' other files are heard
 * and matched against them. Those matches first set the sources' own starts on a common clock, and
 * only then are the files placed, cut into clips and grouped into runs. The `flags` list is handed
 * along and filled on the way, so a file that is unreadable, silent or hard to place is reported
 * and does not end the analysis. It ends with a refusal only where no video or no sound is left to
 * work with.
 */
import { probe, type MediaFacts } from '@vantora/ffmpeg/probe.ts';
import type { RecordingSeconds } from '@vantora/studio-contracts/podcast/clocks.ts';
import type {
  PlacedClip,
  SessionAnalysis,
  SessionCamera,
  SessionFile,
  SessionPath,
} from '@vantora/studio-contracts/podcast/recordingSession.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { join } from 'node:path';
import { listRecordings } from '../session/sessionFiles.ts';
import { classifySession, type SessionLayout } from '../session/sessionLayout.ts';
import { findHits, type Hit } from './findHits.ts';
import { bestPlace, sharpenJumps } from './findJump.ts';
import { fitClock } from './fitClock.ts';
import { hearSound, type HeardSound, secondsOf } from './hearSound.ts';
import { placePieces } from './placePieces.ts';

export interface AnalysisJob {
  folder: Folder;
  /** These files of it, and no others. */
  only?: string[];
}

interface Options {
  signal: AbortSignal;
  onProgress: (done: number, total: number) => void;
}

/** A sound that the episode plays: one of the recorder's, or a camera's where there is no recorder. */
interface Source {
  /**
   * The first of `files`; it stands for the whole group in the result.
   */
  rel: SessionPath;
  files: SessionPath[];
  sound: HeardSound;
  /**
   * On the session's clock. It is 0 until `layOut` has run, so nothing may read it earlier.
   */
  start: RecordingSeconds;
}

interface CameraFile {
  camera: string;
  rel: SessionPath;
  facts: MediaFacts;
}

/** A file that is shorter says nothing about the time between two recordings. */
const gapless: RecordingSeconds = 0.5;
const shortestClip: RecordingSeconds = 0.05;

/** Finds cameras and recorder in a folder, and lines them up by what they have heard. */
export async function analyzeSession({ folder, only }: AnalysisJob, options: Options): Promise<SessionAnalysis> {
  const { onProgress, signal } = options;
  const found = classifySession(await listRecordings(folder, only));
  const layout = { ...found, recorder: withNamedMics(found.recorder) };
  if (!layout.cameras.length)
    throw new Refusal('There is no video in this folder. Choose the folder that holds the files of your cameras.');
  const flags: SessionAnalysis['session']['flags'] = layout.ambiguous.length
    ? layout.spare.map(({ rel }) => ({ rel, reason: 'this may be the sound recorder’s too; another folder was taken' }))
    : [];
  const files = await readCameras(folder, layout, flags, signal);

  const groups = sourceFiles(layout, files);
  // One step for each group and one for each camera file, also for those that need no listening,
  // so that `done` ends at `total`.
  const total = groups.length + files.length;
  let done = 0;
  const step = () => onProgress(++done, total);
  const hear = async (rels: readonly SessionPath[]) => {
    const sound = await hearSound(
      rels.map((rel) => join(folder, rel)),
      signal,
    );
    return sound;
  };
  const sources: Source[] = [];
  for (const group of groups) {
    const sound = await hear(group);
    step();
    if (sound) sources.push({ rel: group[0]!, files: group, sound, start: 0 });
    else flags.push({ rel: group[0]!, reason: 'it has no sound' });
  }
  if (!sources.length)
    throw new Refusal('None of these recordings has any sound to cut by. Choose recordings in which somebody talks.');

  // A camera's file that serves as a source is not heard a second time: its place is the source's
  // own.
  const isSource = (rel: SessionPath) => sources.some((source) => source.files.includes(rel));
  const heard = new Map<SessionPath, { sound: HeardSound; hits: Hit[][] }>();
  for (const { facts, rel } of files) {
    const sound = isSource(rel) || !facts.audio ? undefined : await hear([rel]);
    // One list of hits per source, in the order of `sources`. `layOut` and `placeFile` find the
    // source by that index, so `sources` must not be reordered or filtered from here on.
    if (sound) heard.set(rel, { sound, hits: sources.map((source) => findHits(source.sound, sound, signal)) });
    step();
  }
  // Sets `start` on the sources themselves. The duration and the places below are reckoned from
  // it, so this has to come first.
  layOut(
    sources,
    [...heard.values()].map(({ hits }) => hits),
  );
  // The latest end, not the sum: sources of 600 s at 0 and of 300 s at 700 make 1000 s.
  const duration = Math.max(...sources.map(({ sound, start }) => start + secondsOf(sound)));

  const placed = new Map<SessionPath, SessionFile>();
  for (const { facts, rel } of files) {
    const known = heard.get(rel);
    const source = sources.find((one) => one.files.includes(rel));
    const file = source ? ownPlace(rel, source) : placeFile(rel, facts.seconds ?? 0, known, sources);
    placed.set(rel, file);
    if (file.status === 'unplaced')
      flags.push({
        rel,
        reason: known ? 'its sound fits nowhere in the recording' : 'it has no sound to line it up by',
      });
    if (file.status === 'doubtful') flags.push({ rel, reason: 'its place in the recording is not sure' });
  }
  // A camera of which no file could be read has no picture to describe, and drops out here.
  const cameras = layout.cameras
    .map(({ name }) => describeCamera(name, files, placed))
    .filter((camera) => camera !== undefined);
  return {
    cameras,
    session: {
      duration,
      clips: cameras.flatMap(({ name, runs }) => runs.flat().flatMap((file) => clipsOf(name, file, duration))),
      audio: sources.map(({ rel, start }) => ({ rel, start })),
      flags,
    },
    takes: [{ mixes: sources.map((source) => source.files) }],
    mics: layout.recorder.map(({ tracks }) => tracks).filter(({ length }) => length > 0),
    reference: sources[0]!.rel,
  };
}

/** "Show_Anna.wav" and "Show_Ben.wav" are the microphones of one recording; "Show_01.wav" is a recording of its own. */
function withNamedMics(recorder: SessionLayout['recorder']): SessionLayout['recorder'] {
  // Splits at the last underscore, so "Show_2_Anna" belongs to "Show_2". Recordings that already
  // have tracks, or no mix, are left out of the grouping.
  const showOf = ({ mix, stem, tracks }: SessionLayout['recorder'][number]) =>
    mix !== null && tracks.length === 0 ? /^(.+)_(?!\d+$)[^_]+$/.exec(stem)?.[1] : undefined;
  const shows = recorder.map(showOf);
  return recorder.flatMap((recording, at) => {
    const show = shows[at];
    const own = recorder.filter((_, index) => show !== undefined && shows[index] === show);
    // A name without a partner, or a recording without a show, stays the mix it was.
    if (own.length < 2) return [recording];
    // The first microphone stands for the group at its place in the list; the others vanish, or
    // they would be heard twice.
    if (own[0] !== recording) return [];
    // With `mix` null, `sourceFiles` takes the tracks together as one sound.
    return [{ stem: show!, part: 0, mix: null, tracks: own.map(({ mix }) => mix!) }];
  });
}

async function readCameras(
  folder: Folder,
  layout: SessionLayout,
  flags: SessionAnalysis['session']['flags'],
  signal: AbortSignal,
): Promise<CameraFile[]> {
  const files: CameraFile[] = [];
  for (const { name, rels } of layout.cameras)
    for (const rel of rels) {
      const facts = await probe(join(folder, rel), signal).catch(() => undefined);
      // The catch above swallows an abort as well; without this check a cancelled run would flag
      // the remaining files as unreadable.
      signal.throwIfAborted();
      if (facts?.video) files.push({ camera: name, rel, facts });
      else flags.push({ rel, reason: facts ? 'it has no picture' : 'it could not be read' });
    }
  if (!files.length) throw new Refusal('None of the videos in this folder can be read. Copy them from the card again.');
  return files;
}

/** Files that are heard together, each list as one sound. */
function sourceFiles({ recorder }: SessionLayout, files: readonly CameraFile[]): SessionPath[][] {
  // A recorder wins over the cameras' sound: its mix where there is one, else its tracks as one
  // group.
  if (recorder.length) return recorder.map(({ mix, tracks }) => (mix === null ? tracks : [mix]));
  const heard = files.filter(({ facts }) => facts.audio);
  const byCamera = [...new Set(heard.map(({ camera }) => camera))].map((name) =>
    heard.filter(({ camera }) => camera === name),
  );
  const secondsIn = (all: readonly CameraFile[]) => all.reduce((sum, { facts }) => sum + (facts.seconds ?? 0), 0);
  // With no recorder, the camera with the most seconds of sound is taken: files of 600 and 500 s
  // beat a single one of 1000 s. If no camera has sound the list is empty, and `analyzeSession`
  // refuses.
  const [longest = []] = byCamera.toSorted((a, b) => secondsIn(b) - secondsIn(a));
  return longest.map(({ rel }) => [rel]);
}

/** A camera that ran on tells how much time lies between two sounds; where none did, one follows the other. */
function layOut(sources: Source[], heard: readonly Hit[][][]): void {
  for (const [at, source] of sources.entries()) {
    if (at === 0) continue;
    // A file that hears both sources ties them together. If it began 10 s into a source that
    // starts at 0, its offset there is 10; if it hears the next source's beginning at its own
    // second 700, its offset there is -700. That source starts at 0 + 10 + 700 = 710. The last hit
    // of the one and the first of the other lie nearest the gap, which leaves drift the least time
    // to add up. A single hit on either side is not trusted.
    const links = heard.flatMap((hits) => {
      const own = hits[at]![0];
      const before = hits.slice(0, at).findLastIndex(({ length }) => length > 1);
      const other = before < 0 ? undefined : hits[before]!.at(-1);
      return own && hits[at]!.length > 1 && other ? [sources[before]!.start + other.offset - own.offset] : [];
    });
    const previous = sources[at - 1]!;
    // The first link found decides. Earlier sources already have their start, as the loop goes in
    // order.
    source.start = links[0] ?? previous.start + secondsOf(previous.sound);
  }
  // A link can put a source before the first one: starts of 0 and -20 become 20 and 0, so the
  // session begins at 0.
  const first = Math.min(...sources.map(({ start }) => start));
  for (const source of sources) source.start -= first;
}

const ownPlace = (rel: SessionPath, { sound, start }: Source): SessionFile => ({
  ...{ rel, duration: secondsOf(sound), status: 'placed', s: 1, maxResidualMs: 0 },
  segments: [{ start, mediaStart: 0, duration: secondsOf(sound) }],
});

function placeFile(
  rel: SessionPath,
  duration: number,
  known: { sound: HeardSound; hits: Hit[][] } | undefined,
  sources: readonly Source[],
): SessionFile {
  // Offsets count from the start of each source; adding that start brings them onto the session's
  // clock. `fitClock` compares neighbours, so the hits must be in the order of the file's time.
  const hits = (known?.hits ?? [])
    .flatMap((of, at) => of.map((hit) => ({ at: hit.at, offset: hit.offset + sources[at]!.start })))
    .toSorted((a, b) => a.at - b.at);
  const found = fitClock(hits);
  if (!known || !found) return { rel, duration, status: 'unplaced', s: 1, maxResidualMs: 0, segments: [] };
  // The comparison needs the sound of one source, so the one that is playing at the first offset
  // is chosen, and the offsets are turned back to its own time.
  const clock = sharpenJumps(found, hits, (at, offsets) => {
    const source = sources.findLast(({ start }) => at + offsets[0]! >= start) ?? sources[0]!;
    return bestPlace(
      source.sound,
      known.sound,
      at,
      offsets.map((offset) => offset - source.start),
    );
  });
  // At least two hits must fit, and at most a third may be strays: of 12 hits, 4 strays are still
  // sure, 5 are doubtful.
  const isSure = hits.length - clock.strays > 1 && clock.strays * 3 <= hits.length && clock.maxResidualMs < 15;
  // `s` is the file's seconds per second of the session: a drift of 0.0001 gives about 0.9999.
  return {
    ...{ rel, duration, status: isSure ? 'placed' : 'doubtful' },
    s: 1 / (1 + clock.drift),
    maxResidualMs: Math.round(clock.maxResidualMs * 100) / 100,
    segments: placePieces(clock, duration),
  };
}

function describeCamera(
  name: string,
  files: readonly CameraFile[],
  placed: ReadonlyMap<SessionPath, SessionFile>,
): SessionCamera | undefined {
  const own = files.filter(({ camera }) => camera === name);
  // The first readable file gives the size and frame rate for the whole camera.
  const picture = own[0]?.facts.video;
  if (!picture) return undefined;
  const runs: SessionFile[][] = [];
  for (const { rel } of own) {
    const file = placed.get(rel)!;
    const last = runs.at(-1)?.at(-1)?.segments.at(-1);
    const first = file.segments[0];
    // A file 0.2 s after the last one's end continues the run; one 2 s after it opens a new run.
    // Where either file has no place the gap is unknown, and the run goes on.
    if (runs.length && (!last || !first || first.start - last.start - last.duration < gapless)) runs.at(-1)!.push(file);
    else runs.push([file]);
  }
  const { num, den } = picture.frameRate ?? { num: 25, den: 1 };
  return { name, fps: num / den, size: { width: picture.width, height: picture.height }, runs };
}

/** Of each piece what lies within the recording. */
const clipsOf = (camera: string, { rel, segments }: SessionFile, duration: RecordingSeconds): PlacedClip[] =>
  segments.flatMap((piece) => {
    // What lies before the session's start is cut from the media too: a piece of 10 s at -3
    // becomes 7 s at 0, with `mediaStart` 3 later.
    const late = Math.max(0, -piece.start);
    const length = Math.min(piece.start + piece.duration, duration) - piece.start - late;
    // A piece wholly outside the session has a length of 0 or less, and goes here as well.
    if (length < shortestClip) return [];
    return [{ camera, rel, start: piece.start + late, mediaStart: piece.mediaStart + late, duration: length }];
  });
