import type { DropPlace, EditCallbacks, Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { MediaDrag } from '@vantora/studio-contracts/dragTypes.ts';
import type { OneUndo } from '@vantora/studio-contracts/media/importRecords.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { MediaKind } from '@vantora/studio-contracts/media/mediaRecord.ts';
import { previewBase } from '@vantora/studio-contracts/preview/previewAddress.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { frameToken } from '../frameToken.ts';
import { importFiles } from '../saves/importFiles.ts';
import { useStudio } from '../store/studioStore.ts';
import type { EditRoad } from './editRoad.ts';
import { createTrackFinder } from './freeTrack.ts';
import { insertMedia, type PlacedMedium } from './insertMedia.ts';

type DropEdits = Pick<EditCallbacks, 'onFileDrop'> & {
  /** Media of the project, as the shelf hands them over. */
  onMediaDrop(media: readonly MediaDrag[], at?: DropPlace): Saved;
  /** Files that have come in a moment ago; with the key of that step, both are undone together. */
  placeFiles(paths: readonly ProjectPath[], coalesceKey: string): Saved;
};

interface DropParts {
  projectId: string;
  edit: EditRoad;
  blockReason: () => string | null;
  playhead: () => Seconds;
  /** The file whose clips are shown. */
  page: () => ProjectPath;
  tell: EditCallbacks['onNotice'];
}

const STILL_SECONDS: Seconds = 5;
const NO_CLIPS = 'Only pictures, videos and sounds become clips.';
const isClip = (kind: MediaKind): kind is PlacedMedium['kind'] =>
  kind === 'video' || kind === 'audio' || kind === 'image';

/** What is dropped becomes clips: one after another, each on a row of its kind that is free. */
export function createDropEdits({ projectId, edit, blockReason, playhead, page, tell }: DropParts): DropEdits {
  async function place(paths: readonly ProjectPath[], at: DropPlace | undefined, coalesceKey?: string): Saved {
    const media = paths.filter((path) => isClip(kindOf(path)));
    if (media.length === 0) return refuse(NO_CLIPS);
    const lengths = await Promise.all(media.map((path) => readSeconds(projectId, path)));
    const placed: PlacedMedium[] = [];
    const trackFor = createTrackFinder(useStudio.getState().elements);
    let start = at?.start ?? playhead();
    media.forEach((path, index) => {
      const kind = kindOf(path) as PlacedMedium['kind'];
      const duration = lengths[index]!;
      placed.push({
        path,
        kind,
        start,
        duration,
        track: trackFor({ tag: kind, duration, ...(at && { track: at.track }) }, start),
      });
      start += duration;
    });
    return edit({
      label: media.length === 1 ? `Add ${media[0]!.replace(/^.*\//, '')}` : `Add ${media.length} clips`,
      ...(coalesceKey && { coalesceKey, coalesceMs: null }),
      files: new Map([[page(), (html) => insertMedia(html, placed)]]),
    });
  }

  function refuse(reason: string): Awaited<Saved> {
    tell(reason);
    return { status: 'refused', reason };
  }

  function fail(failure: unknown): Awaited<Saved> {
    const reason = failure instanceof Error ? failure.message : 'Could not add those files';
    tell(reason, 'error');
    return { status: 'failed', reason };
  }

  return {
    async onMediaDrop(media, at) {
      const undo = { key: `drop:one-undo:${crypto.randomUUID()}`, label: 'Add media' };
      try {
        const paths: ProjectPath[] = [];
        for (const one of media) {
          if (one.source === 'project') paths.push(one.path);
          else paths.push(...(await takeFromLibrary(projectId, one.sha, undo)));
        }
        return await place(paths, at, media.some(({ source }) => source === 'library') ? undo.key : undefined);
      } catch (failure) {
        return fail(failure);
      }
    },

    placeFiles: (paths, coalesceKey) => place(paths, undefined, coalesceKey),

    async onFileDrop(files, at) {
      const reason = blockReason() ?? (files.some(({ name }) => isClip(kindOf(name))) ? null : NO_CLIPS);
      if (reason !== null) return refuse(reason);
      // The copies and the clips are one step: undone together.
      const coalesceKey = `drop:one-undo:${crypto.randomUUID()}`;
      try {
        const { files: paths, note } = await importFiles(projectId, files, { key: coalesceKey, label: 'Add media' });
        if (note) tell(note);
        if (paths.length === 0) return { status: 'refused', reason: note };
        return await place(paths, at, coalesceKey);
      } catch (failure) {
        return fail(failure);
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

/** A recording's own length; a still stands for a while. */
async function readSeconds(projectId: string, path: ProjectPath): Promise<Seconds> {
  const kind = kindOf(path);
  if (kind === 'image') return STILL_SECONDS;
  const address =
    previewBase(projectId, await frameToken(projectId)) + path.split('/').map(encodeURIComponent).join('/');
  const medium = document.createElement(kind === 'video' ? 'video' : 'audio');
  medium.preload = 'metadata';
  return new Promise((resolve) => {
    const settle = () => resolve(Number.isFinite(medium.duration) ? medium.duration : STILL_SECONDS);
    medium.addEventListener('loadedmetadata', settle, { once: true });
    medium.addEventListener('error', settle, { once: true });
    medium.src = address;
  });
}
