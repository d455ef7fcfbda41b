/*
 * Works out from paths alone which files are camera videos, which belong to the sound recorder and
 * which are left out. A folder wrapped around everything is taken off first; then the files are
 * grouped by top folder, which names a camera or is a candidate for the recorder. The best
 * candidate is split into recordings with a mix and tracks, and sounds elsewhere are ignored with
 * a reason. Paths are sorted by name first, so their incoming order does not change the result.
 */
import type { SessionPath } from '@vantora/studio-contracts/podcast/recordingSession.ts';

const videoEndings = new Set(['.mp4', '.mov', '.m4v', '.mkv', '.mxf']);
const audioEndings = new Set(['.wav', '.mp3', '.m4a', '.aac', '.flac', '.aif', '.aiff']);
/** A camera card's own structure. */
const cardFolders = new Set(['dcim', 'private', 'm4root', 'clip', 'avchd', 'xdroot']);
const smallCopies = new Set(['sub', 'proxy', 'proxies', 'thmbnl']);

/**
 * The captured number is the part, not the track: `Show_Tr1-2` is track 1 of part 2.
 */
const micTrack = /_(?:tr\d+|s\d\d)(?:-(\d+))?$/i;
const mixed = /_(?:lr|mix|master|ms|trlr|trms)(?:-(\d+))?$/i;
/**
 * Narrower than the two patterns above: `_mix` and `_master` do not help a folder to be chosen as
 * the recorder's, but count as mixes once it is.
 */
const ofRecorder = /_(?:tr\d+|s\d\d|lr|ms|trlr|trms)(?:-\d+)?$/i;

const { compare } = new Intl.Collator('en', { numeric: true, sensitivity: 'base' });
/** The same names in another case still need one order. */
export const byName = (a: string, b: string) => compare(a, b) || (a < b ? -1 : Number(a > b));

const endingOf = (rel: string) => /\.[^./]*$/.exec(rel)?.[0].toLowerCase() ?? '';
export const kindOfRecording = (rel: SessionPath): 'video' | 'audio' | undefined =>
  videoEndings.has(endingOf(rel)) ? 'video' : audioEndings.has(endingOf(rel)) ? 'audio' : undefined;

interface Recording {
  /** The name before what tells the track. */
  stem: string;
  /**
   * 0 when the name carries no part number.
   */
  part: number;
  mix: SessionPath | null;
  tracks: SessionPath[];
}

/** What the files of a recording session are. */
export interface SessionLayout {
  cameras: { name: string; rels: SessionPath[] }[];
  recorder: Recording[];
  micTracks: SessionPath[];
  ignored: { rel: SessionPath; why: string }[];
  /** Folders that are as likely the recorder's as the one that was taken. */
  ambiguous: string[];
  /** Sounds that could be the recorder's, where that is not sure. */
  spare: { rel: SessionPath; top: string; camera: string | null }[];
}

export function classifySession(rels: readonly SessionPath[]): SessionLayout {
  const wrap = wrapOf(rels);
  const files = rels.toSorted(byName).map((rel) => {
    const folders = rel.slice(wrap.length).split('/').slice(0, -1);
    return { rel, top: folders[0] ?? '', folders: folders.map((name) => name.toLowerCase()) };
  });
  const ignored: SessionLayout['ignored'] = [];
  const cameras = new Map<string, SessionPath[]>();
  const [videoTops, audio] = [new Set<string>(), new Map<string, SessionPath[]>()];
  // Small copies are sorted out before the kind is asked, so sounds among them go too. Whatever is
  // not audio is taken for video, so callers must pass recordings only, as listRecordings does.
  for (const { folders, rel, top } of files)
    if (folders.some((name) => smallCopies.has(name))) ignored.push({ rel, why: "a camera's own small copy" });
    else if (kindOfRecording(rel) === 'audio') audio.set(top, [...(audio.get(top) ?? []), rel]);
    else {
      videoTops.add(top);
      cameras.set(cameraOf(top), [...(cameras.get(cameraOf(top)) ?? []), rel]);
    }

  // A folder with video in it is a camera's, so its sounds cannot make it the recorder.
  const ranked = rankTops([...audio].filter(([top]) => !videoTops.has(top)));
  const taken = ranked[0]?.top;
  const equal = ranked.filter((one) => compareRanks(one, ranked[0]!) === 0).map(({ top }) => top);
  const ambiguous = equal.length > 1 ? equal : [];
  for (const [top, sounds] of audio) {
    if (top === taken) continue;
    const why = videoTops.has(top) ? "a camera's own sound" : "audio outside the recorder's folder";
    ignored.push(...sounds.map((rel) => ({ rel, why })));
  }
  // No path can contain a null character, so without a chosen folder this finds nothing. An empty
  // name would find the sounds that lie outside any folder.
  const recorder = splitRecordings(audio.get(taken ?? '\0') ?? [], ignored);
  // If no folder was taken, all sounds lie beside video and each is offered with its camera;
  // otherwise the folders that tied with the taken one are. Spare sounds are listed in `ignored`
  // as well.
  const spareTops = taken === undefined ? [...audio.keys()] : ambiguous.filter((top) => top !== taken);
  return {
    cameras: [...cameras].map(([name, of]) => ({ name, rels: of })).toSorted((a, b) => byName(a.name, b.name)),
    recorder,
    micTracks: recorder.flatMap(({ tracks }) => tracks),
    ignored: ignored.toSorted((a, b) => byName(a.rel, b.rel)),
    ambiguous,
    spare: spareTops.flatMap((top) =>
      audio.get(top)!.map((rel) => ({ rel, top, camera: taken === undefined ? cameraOf(top) : null })),
    ),
  };
}

const cameraOf = (top: string) => (top === '' || cardFolders.has(top.toLowerCase()) ? 'video' : top);

/** The one folder that a whole session may be wrapped in, with its slash. */
function wrapOf(rels: readonly SessionPath[]): string {
  const first = rels[0]?.split('/')[0] ?? '';
  // Some path must go deeper than the shared folder: with just `CamA/1.mp4` and `CamA/2.mp4`, CamA
  // stays and names the camera.
  const isWrapped =
    !cardFolders.has(first.toLowerCase()) &&
    rels.every((rel) => rel.startsWith(`${first}/`)) &&
    rels.some((rel) => rel.split('/').length > 2);
  return isWrapped ? `${first}/` : '';
}

interface Ranked {
  top: string;
  /**
   * Compared from left to right, larger first: files named as a recorder does, then being in a
   * folder at all, then the number of files. One `_Tr1` file, [1, 1, 1], beats twenty songs, [0,
   * 1, 20].
   */
  rank: number[];
}

const compareRanks = (a: Ranked, b: Ranked) =>
  b.rank.map((value, at) => value - a.rank[at]!).find((difference) => difference !== 0) ?? 0;

function rankTops(tops: [string, SessionPath[]][]): Ranked[] {
  return tops
    .map(([top, rels]) => {
      const named = rels.filter((rel) => ofRecorder.test(stemOf(rel))).length;
      return { top, rank: [named, top === '' ? 0 : 1, rels.length] };
    })
    .toSorted((a, b) => compareRanks(a, b) || byName(a.top, b.top));
}

export const stemOf = (rel: SessionPath) => rel.slice(rel.lastIndexOf('/') + 1).replace(/\.[^.]*$/, '');

/**
 * Adds second mixes to the caller's `ignored`, so it has to run before that list is sorted into
 * the result.
 */
function splitRecordings(rels: readonly SessionPath[], ignored: SessionLayout['ignored']): Recording[] {
  const recordings = new Map<string, Recording>();
  const isMix = (rel: SessionPath) => mixed.test(stemOf(rel));
  // A name without a known suffix also falls into the mix slot. Named mixes go first so that they
  // get it: of `Show_LR.wav` and `Show.wav`, the former becomes the mix.
  for (const rel of [...rels.filter(isMix), ...rels.filter((one) => !isMix(one))]) {
    const name = stemOf(rel);
    const track = micTrack.exec(name);
    const found = track ?? mixed.exec(name);
    const [stem, part] = [found ? name.slice(0, found.index) : name, Number(found?.[1] ?? 0)];
    // The line break keeps stem and part apart; without it, `Show1` part 2 and `Show` part 12
    // would share a key.
    const key = `${stem}\n${part}`;
    const recording = recordings.get(key) ?? { stem, part, mix: null, tracks: [] };
    recordings.set(key, recording);
    if (track) recording.tracks.push(rel);
    else if (recording.mix === null) recording.mix = rel;
    else ignored.push({ rel, why: 'a second mix of the same recording' });
  }
  return [...recordings.values()].toSorted((a, b) => byName(a.stem, b.stem) || a.part - b.part);
}
