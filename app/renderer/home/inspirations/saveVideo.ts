/*
 * Saves a video file that was picked or dropped. Both ways end in `saveFile`, which takes either a
 * path or a `File` and runs the work as a pending save. When a path can be had, the desktop bridge
 * saves from it; otherwise the bytes are posted by `upload`. `useWallFileDrop` gives a wall its
 * drag handlers and tells it whether files are held over it.
 */
import { chooseFiles } from '@vantora/kit/controls/chooseFiles.ts';
import type { SaveAnswer } from '@vantora/studio-contracts/bridge/areas/inspirations.ts';
import { useState, type DragEvent } from 'react';
import { studioJson } from '../../frame/project/studioJson.ts';
import { track } from '../../frame/reports.ts';
import { tellFailure } from '../../inspirations/saving.ts';
import { runPendingSave } from './pendingSaves.ts';

/**
 * Cuts after the last slash of either kind. With no slash both searches give -1, so the cut starts
 * at 0 and the whole name stays.
 */
const nameOf = (path: string) => path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1);

/** A file that this page alone can read, as in a browser tab. */
async function upload(file: File, folders: string[]): Promise<SaveAnswer> {
  const form = new FormData();
  form.append('file', file, file.name);
  // Each folder becomes a `folder` parameter of its own, so two folders give `folder=a&folder=b`.
  const query = new URLSearchParams(folders.map((folder) => ['folder', folder]));
  // No content type is set by hand: the browser writes it with the boundary that the form needs.
  const answer = await fetch(`/inspirations/uploads?${query}`, { method: 'POST', body: form });
  return studioJson(answer, `${file.name} could not be saved`);
}

function saveFile(file: File | string, folder: string | null, via: 'upload' | 'drop'): Promise<void> {
  const name = typeof file === 'string' ? nameOf(file) : file.name;
  // A path is its own key. A `File` is known by name and size, so two files equal in both share a
  // key.
  const key = typeof file === 'string' ? file : `${file.name} ${file.size}`;
  return runPendingSave({ key, name, folder, via }, async (folders) => {
    const path = typeof file === 'string' ? file : await desktop.assets.pathOf(file);
    if (path) return desktop.inspirations.save({ source: 'upload', file: path, folders });
    return upload(file as File, folders);
  });
}

/** Asks for a video of this computer. */
export async function chooseVideo(folder: string | null): Promise<void> {
  track('inspiration_upload_opened');
  try {
    const [first] =
      'chooseFiles' in desktop.projects
        ? await desktop.projects.chooseFiles({ video: true })
        : await chooseFiles({ accept: 'video/*', multiple: false });
    if (first) await saveFile(first, folder, 'upload');
  } catch (failure) {
    tellFailure(failure, "Couldn't open the file picker");
  }
}

const carriesFiles = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes('Files');

/** Saves what is dropped on a wall into the folder that it shows. */
export function useWallFileDrop(folder: string | null) {
  const [over, setOver] = useState(false);
  return {
    over,
    target: {
      onDragOver(event: DragEvent) {
        if (!carriesFiles(event)) return;
        // The browser allows a drop only where the drag over it was prevented.
        event.preventDefault();
        // Keeps the drag from handlers further out that listen as it bubbles.
        event.stopPropagation();
        setOver(true);
      },
      onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
        // Leaving also fires on the way from the wall to something inside it, which must not end
        // the highlight. Outside the window `relatedTarget` is null, and that does end it.
        if (!currentTarget.contains(relatedTarget as Node | null)) setOver(false);
      },
      onDrop(event: DragEvent) {
        // Comes before the checks, so the highlight goes even when nothing is taken.
        setOver(false);
        const [file] = event.dataTransfer.files;
        if (!carriesFiles(event) || !file) return;
        event.preventDefault();
        event.stopPropagation();
        void saveFile(file, folder, 'drop');
      },
    },
  };
}
