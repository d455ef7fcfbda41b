import { idOfFile } from '@vantora/core/source/idOfFile.ts';
import { type ProjectAnswer, projectAddress } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import type { DropPlace, EditCallbacks, Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { MediaDrag } from '@vantora/studio-contracts/dragTypes.ts';
import type { OneUndo } from '@vantora/studio-contracts/media/importRecords.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { MediaKind } from '@vantora/studio-contracts/media/mediaRecord.ts';
import { previewBase } from '@vantora/studio-contracts/preview/previewAddress.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { planNewTrackRow } from '../tracks/clipMoves.ts';
import { progressNotice } from '../../frame/notices/noticeStore.ts';
import { frameToken } from '../../frame/project/frameTokens.ts';
import { rowsOf } from '../tracks/trackRows.ts';
import { importFiles } from '../saves/importFiles.ts';
import { useStudio } from '../store/studioStore.ts';
import { changeClips } from './changeClips.ts';
import { fail, refuse, type EditParts, type ExpectEdit } from './editParts.ts';
import { comingClip, showComing } from './clipSteps.ts';
import { clipOfMedium, insertMedia, type PlacedMedium } from './insertMedia.ts';
import { createIdFinder } from './newIds.ts';
import { placeClips } from './placeClips.ts';

type DropEdits = Pick<EditCallbacks, 'onFileDrop'> & {
  /** Media of the project, as the shelf hands them over. */
  onMediaDrop(media: readonly MediaDrag[], at?: DropPlace): Saved;
  /** Files that have come in a moment ago; with the key of that step, both are undone together. */
  placeFiles(paths: readonly ProjectPath[], coalesceKey: string): Saved;
  /** A file that has been made for this place meanwhile, from these words. */
  placeMade(path: ProjectPath, at: DropPlace, words: string): Saved;
};

type DropParts = Pick<EditParts, 'projectId' | 'edit' | 'blockReason' | 'playhead' | 'page' | 'pageKnown' | 'tell'> &
  ExpectEdit;

const STILL_SECONDS: Seconds = 5;
/** Of a file that does not answer, in milliseconds. A recording whose length is only guessed would lose its end. */
const LONGEST_READ = 60_000;
/** So long the browser may take once the app knows the length. Milliseconds. */
const LONGEST_SECOND_READ = 3_000;
/** Milliseconds. */
const UNNOTICED = 400;
const DROPPED = 'Dropped on timeline';
const NO_CLIPS = 'Only pictures, videos and sounds become clips.';
const isClip = (kind: MediaKind): kind is PlacedMedium['kind'] =>
  kind === 'video' || kind === 'audio' || kind === 'image';
/** A folder has no type; the import takes the media that it holds. */
const mayGiveClips = ({ name, type }: File) => isClip(kindOf(name)) || (type === '' && !/\.[a-z]\w*$/i.test(name));

/** What is dropped becomes clips: pictures one after another and sounds too, each on a row of its kind that is free. */
export function createDropEdits(parts: DropParts): DropEdits {
  const { projectId, edit, expect, blockReason, playhead, page, pageKnown, tell } = parts;
  const place = (...given: Parameters<typeof placeNow>) => expect(placeNow(...given));

  async function placeNow(
    paths: readonly ProjectPath[],
    at: DropPlace | undefined,
    { coalesceKey, made }: { coalesceKey?: string | undefined; made?: string } = {},
  ): Saved {
    const media = paths.filter((path) => isClip(kindOf(path)));
    if (media.length === 0) return refuse(tell, NO_CLIPS);
    const recordings = await readRecordings(projectId, media);
    const { elements } = useStudio.getState();
    const sound = kindOf(media[0]!) === 'audio';
    const row = at?.insertRow === undefined ? undefined : planNewTrackRow(elements, at.insertRow, sound);
    if (row === null) return refuse(tell, 'Cannot open a new track here: a locked clip would have to move.');
    // A film begins with its first clip.
    const first = elements.length === 0 ? 0 : (at?.start ?? playhead());
    // Music that comes with pictures is heard with them, and not in a gap between two.
    const next = { sound: first, picture: first };
    const timed = media.map((path, place) => {
      const { duration: whole, ...recording } = recordings[place]!;
      const kind = kindOf(path) as PlacedMedium['kind'];
      const duration = kind === 'image' ? (at?.seconds ?? whole) : Math.min(whole, at?.seconds ?? whole);
      const line = kind === 'audio' ? 'sound' : 'picture';
      const start = next[line];
      next[line] += duration;
      return { path, kind, start, ...recording, duration, track: 0, ...(made && { label: made }) };
    });
    const wanted = timed.map((one) => ({
      ...clipOfMedium(one, page()),
      ...(at ? { track: at.track } : { track: undefined }),
    }));
    const free = placeClips(elements, wanted);
    const rows = free.renumbers.length > 0 || row ? [] : rowsOf(elements);
    const freeId = createIdFinder(pageKnown(), elements);
    const placed = timed.map((one, place): PlacedMedium => {
      const isSound = one.kind === 'audio';
      const isOnNewRow = row && sound === isSound;
      const track = isOnNewRow ? row.track : free.tracks[place]!;
      // What sounds on a group's row goes through the group's fader.
      const group = rows.find((other) => isSound && other.sound && other.authored === track)?.group;
      return { ...one, id: freeId(idOfFile(one.path)), track, ...(group !== undefined && { group }) };
    });
    const renumbers = row?.renumbers ?? free.renumbers;
    return edit({
      label: made
        ? `Add ${made}`
        : at
          ? DROPPED
          : `Add ${media.length === 1 ? media[0]!.replace(/^.*\//, '') : `${media.length} clips`}`,
      ...(coalesceKey && { coalesceKey, coalesceMs: null }),
      files: new Map([[page(), (html) => insertMedia(changeClips(html, renumbers), placed, page())]]),
      clips: showComing(
        placed.map((one) => comingClip(clipOfMedium(one, page()), one.id)),
        renumbers,
        { later: made !== undefined },
      ),
    });
  }

  async function dropMedia(media: readonly MediaDrag[], at?: DropPlace): Saved {
    // Nothing is brought into a project that may not be changed now.
    const reason = blockReason();
    if (reason !== null) return refuse(tell, reason);
    const undo = { key: `drop:one-undo:${crypto.randomUUID()}`, label: DROPPED };
    const paths: ProjectPath[] = [];
    for (const one of media) {
      if (one.source === 'project') paths.push(one.path);
      else paths.push(...(await takeFromLibrary(projectId, one.sha, undo)));
    }
    return place(paths, at, {
      coalesceKey: media.some(({ source }) => source === 'library') ? undo.key : undefined,
    });
  }

  return {
    onMediaDrop: (media, at) => expect(dropMedia(media, at).catch((failure: unknown) => fail(tell, failure))),

    placeFiles: (paths, coalesceKey) => place(paths, undefined, { coalesceKey }),

    placeMade: (path, at, words) => place([path], at, { made: words.replaceAll(/\s+/g, ' ').trim().slice(0, 60) }),

    async onFileDrop(files, at) {
      const reason = blockReason() ?? (files.some(mayGiveClips) ? null : NO_CLIPS);
      if (reason !== null) return refuse(tell, reason);
      // The copies and the clips are one step: undone together.
      const coalesceKey = `drop:one-undo:${crypto.randomUUID()}`;
      try {
        const { files: paths, note } = await importFiles(projectId, files, { key: coalesceKey, label: DROPPED });
        if (note) tell(note);
        if (paths.length === 0) return { status: 'refused', reason: note };
        return await place(paths, at, { coalesceKey });
      } catch (failure) {
        return fail(tell, failure);
      }
    },
  };
}

/** A file of other films becomes this project's own. */
async function takeFromLibrary(projectId: string, sha: string, undo: OneUndo): Promise<ProjectPath[]> {
  const project = await desktop.projects.pathOfId(projectId);
  if (project === null) return [];
  const { files } = await desktop.media.libraryImport(project, sha, { undo });
  return files.map(({ relPath }) => relPath);
}

async function readRecordings(projectId: string, paths: readonly ProjectPath[]) {
  let notice: ReturnType<typeof progressNotice> | undefined;
  const words = paths.length === 1 ? 'Putting it on the timeline' : `Putting ${paths.length} files on the timeline`;
  const timer = setTimeout(() => (notice = progressNotice('media', words)), UNNOTICED);
  try {
    return await Promise.all(paths.map((path) => readRecording(projectId, path)));
  } finally {
    clearTimeout(timer);
    notice?.end();
  }
}

/** How long a recording is, and whether it can be heard; a still stands for a while. */
async function readRecording(projectId: string, path: ProjectPath): Promise<Pick<PlacedMedium, 'duration' | 'silent'>> {
  const kind = kindOf(path);
  if (kind === 'image') return { duration: STILL_SECONDS };
  // The server knows footage that plays only as a copy, too.
  const facts = fetch(projectAddress(projectId, 'media/metadata', undefined, { path }), {
    signal: AbortSignal.timeout(LONGEST_READ),
  })
    .then((answer) => answer.json() as Promise<ProjectAnswer<'media/metadata'>>)
    .then(({ metadata }) => metadata)
    .catch(() => undefined);
  const address =
    previewBase(projectId, (await frameToken(projectId)).token) + path.split('/').map(encodeURIComponent).join('/');
  const medium = document.createElement(kind === 'video' ? 'video' : 'audio');
  medium.preload = 'metadata';
  await new Promise((settle) => {
    medium.addEventListener('loadedmetadata', settle, { once: true });
    medium.addEventListener('error', settle, { once: true });
    void facts.then((found) => setTimeout(settle, found?.durationSeconds ? LONGEST_SECOND_READ : LONGEST_READ));
    medium.src = address;
  });
  const { duration } = medium;
  // The browser reads no further.
  medium.removeAttribute('src');
  medium.load();
  const known = await facts;
  return {
    duration: Number.isFinite(duration) ? duration : (known?.durationSeconds ?? STILL_SECONDS),
    ...(kind === 'video' && known?.hasAudio === false && { silent: true }),
  };
}
