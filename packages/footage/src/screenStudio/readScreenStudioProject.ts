/**
 * What Screen Studio keeps of a recording: a folder with the screen, the camera and the sounds as tracks of their own, and
 * the clicks. Such a folder is a stranger's: it names files, and none of them may lie outside it.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, Size } from '@vantora/studio-contracts/units.ts';
import { insideProject, readInside } from '@vantora/system/files/insideProject.ts';
import { codeOf, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { stat } from 'node:fs/promises';
import { posix } from 'node:path';
import { z } from 'zod';

type Milliseconds = number;

/**
 * For a playlist, `file` is the playlist itself and `parts` holds what has to be joined.
 */
export interface ScreenStudioTrack {
  file: string;
  durationMs: Milliseconds;
  /** The files that make it up, in order, where it is kept in pieces. */
  parts?: string[];
}

/** In points of the recorded screen. */
export interface Click {
  atMs: Milliseconds;
  x: number;
  y: number;
}

/**
 * Times of clicks count from the start of the screen recording, and `size` is in the same points
 * as their places. It is 0 by 0 when the bounds cannot be read.
 */
export interface ScreenStudioRecording {
  durationMs: Milliseconds;
  size: Size;
  screen: ScreenStudioTrack;
  camera: ScreenStudioTrack | null;
  microphone: ScreenStudioTrack | null;
  systemAudio: ScreenStudioTrack | null;
  clicks: Click[];
}

const number = z.number().catch(0);
/**
 * An unusable name becomes undefined instead of failing the session, so that the usual file names
 * are tried.
 */
const name = z.string().min(1).optional().catch(undefined);
const session = z.object({
  outputFilename: name,
  durationMs: number,
  processTimeStartMs: number,
  bounds: z.object({ width: number, height: number }).catch({ width: 0, height: 0 }),
  mouseClicksFilename: name,
});
const recorder = z.object({
  type: z.string(),
  id: z.union([z.string(), z.number()]).transform(String).catch(''),
  sessions: z.array(z.unknown()).catch([]),
});
/**
 * Entries stay unknown here and are parsed one by one later. A recorder of an unfamiliar shape is
 * then skipped without losing the others.
 */
const metadata = z.object({ recorders: z.array(z.unknown()).catch([]) });
const clickEvent = z.object({ type: z.literal('mouseDown'), processTimeMs: z.number(), x: z.number(), y: z.number() });

type Recorder = z.infer<typeof recorder>;

const cameraTypes = ['camera', 'webcam', 'externalCamera'];
const firstSession = ({ sessions }: Recorder) => session.safeParse(sessions[0]).data;

export async function readScreenStudioProject(project: Folder): Promise<ScreenStudioRecording> {
  // A file that is missing, cannot be read or is no JSON ends in the same refusal.
  const described = await readJson(project, 'recording/metadata.json').catch(() => undefined);
  if (described === undefined)
    throw new Refusal("This isn't a Screen Studio project: it has no recording/metadata.json.");
  const recorders = (metadata.safeParse(described).data?.recorders ?? []).flatMap(
    (entry) => recorder.safeParse(entry).data ?? [],
  );
  const find = (...types: string[]) => recorders.find(({ type }) => types.includes(type));
  const trackOf = async (found: Recorder | undefined) =>
    (found && (await screenStudioTrackFile(project, found))) ?? null;

  const display = find('display');
  const screen = await trackOf(display);
  if (!display || !screen) throw new Refusal('This Screen Studio project has no screen recording in it.');
  // The session is there for certain: a track is found only for a recorder whose first session
  // could be parsed.
  const { processTimeStartMs, bounds } = firstSession(display)!;
  const input = find('input');
  const clicksFile = (input && firstSession(input)?.mouseClicksFilename) ?? 'mouseclicks-0.json';
  return {
    durationMs: screen.durationMs,
    size: bounds,
    screen,
    camera: await trackOf(find(...cameraTypes)),
    microphone: await trackOf(find('microphone')),
    systemAudio: await trackOf(find('systemAudio')),
    clicks: await readClicks(project, clicksFile, processTimeStartMs, screen.durationMs),
  };
}

/**
 * Tries the name the session gives, then the usual ones: for id 7 these are 7-0.mp4, 7-0.m4a and
 * 7-0.m3u8. The first that is a file wins. Each path goes through `insideProject` before the disk
 * is asked about it, since the names come from the project.
 */
async function screenStudioTrackFile(project: Folder, from: Recorder): Promise<ScreenStudioTrack | undefined> {
  const made = firstSession(from);
  if (!made) return undefined;
  const names = [made.outputFilename, ...['mp4', 'm4a', 'm3u8'].map((ending) => `${from.id}-0.${ending}`)];
  for (const written of names) {
    if (!written) continue;
    const path = `recording/${written}`;
    const file = await insideProject(project, path);
    if (!(await isFile(file))) continue;
    const isList = /\.m3u8$/i.test(written);
    return { file, durationMs: made.durationMs, ...(isList && { parts: await readPlaylistParts(project, path) }) };
  }
  return undefined;
}

/** The files of an HLS playlist in the order in which they make one, each once. */
export async function readPlaylistParts(project: Folder, playlist: string): Promise<string[]> {
  // Line ends are made plain first, because the check below counts a carriage return among the
  // forbidden characters. Tabs and line feeds may stay.
  const text = (await readInside(project, playlist)).toString('utf8').replaceAll('\r\n', '\n');
  // oxlint-disable-next-line no-control-regex -- what holds others is no playlist
  if (/[\u0000-\u0008\u000b-\u001f\u007f]/.test(text)) throw broken(playlist);
  const lines = text.split('\n').map((line) => line.trim());
  const segments = lines.filter((line) => line !== '' && !line.startsWith('#'));
  if (segments.length === 0) throw broken(playlist);
  // The opening part holds what the fragments need to be decoded, so it has to come before them.
  // If the playlist names several, just the first is used.
  const start = lines.flatMap((line) => /^#EXT-X-MAP:.*\bURI="([^"]+)"/.exec(line)?.[1] ?? []).slice(0, 1);
  const parts = [...start, ...segments].map(async (address) => {
    // Addresses are relative to the playlist's folder. They are decoded before the check, so an
    // escaped "%2e%2e/" is judged as the "../" that it means.
    const path = posix.join(posix.dirname(playlist), decoded(address));
    const file = await insideProject(project, path);
    if (!(await isFile(file)))
      throw new Refusal(`A part of this Screen Studio recording is missing: ${posix.basename(path)}.`);
    return file;
  });
  // A playlist can name one file many times for different ranges of it; joining it once per
  // mention would repeat the content. The set keeps the order of first mention, and `Promise.all`
  // that of the playlist.
  return [...new Set(await Promise.all(parts))];
}

const broken = (playlist: string) =>
  new Refusal(`A track of this Screen Studio recording is damaged: ${posix.basename(playlist)} cannot be read.`);

function decoded(address: string): string {
  try {
    return decodeURIComponent(address);
  } catch {
    // A name with a stray percent sign, such as "50%.m4s", is no valid escape and is taken as
    // written.
    return address;
  }
}

/**
 * Turns process times into times of the recording: a click at 900 with a start of 500 comes at
 * 400. Those before the start or after the end are dropped. A missing file means no clicks, while
 * one that cannot be read or parsed fails the whole reading.
 */
async function readClicks(project: Folder, written: string, startMs: Milliseconds, durationMs: Milliseconds) {
  const events = await readJson(project, `recording/${written}`).catch((failure: unknown) => {
    if (codeOf(failure) === 'ENOENT') return [];
    throw failure;
  });
  return (Array.isArray(events) ? events : []).flatMap((event): Click[] => {
    const click = clickEvent.safeParse(event).data;
    // An event that is no click gives NaN here, which fails both comparisons below.
    const atMs = (click?.processTimeMs ?? NaN) - startMs;
    return click && atMs >= 0 && atMs <= durationMs ? [{ atMs, x: click.x, y: click.y }] : [];
  });
}

const readJson = async (project: Folder, path: string): Promise<unknown> =>
  JSON.parse((await readInside(project, path)).toString('utf8'));

const isFile = async (file: string) => (await unlessMissing(stat(file)))?.isFile() ?? false;
