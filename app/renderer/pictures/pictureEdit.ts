import type { PictureVerb } from '@vantora/studio-contracts/media/pictureCommit.ts';
import type { ProposedSelection } from '@vantora/studio-contracts/media/pictureSelection.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import type { VideoFrame } from './video/cutOutFrame.ts';

/** What the picture editor is opened for. */
export interface PictureRequest {
  verb: PictureVerb;
  project: { id: string; path: Folder };
  /** The picture; for a recording, the frame that was grabbed. */
  assetPath: ProjectPath;
  /** The element that shows it. Without one the result only comes into the project. */
  target?: { vnaId: string; selector?: string; file: ProjectPath };
  /** What is chosen from the start. */
  initial?: ProposedSelection;
  /** The thing is cut out of a recording. */
  video?: VideoFrame;
  /** An earlier result, which this one replaces. */
  corrects?: ProjectPath;
  /** The picture was changed, and not only looked at. */
  onDone?: () => void;
}

interface OpenEdit {
  id: string;
  request: PictureRequest;
}

export const usePictureEdit = create<{ open: OpenEdit | null }>(() => ({ open: null }));

export function openPictureEditor(request: PictureRequest): void {
  usePictureEdit.setState({ open: { id: crypto.randomUUID(), request } });
}

/** Made of lines, it has no pixels to tell apart. */
export const isDrawing = (path: ProjectPath): boolean => /\.svg$/i.test(path);

export function closePictureEditor(): void {
  const frame = usePictureEdit.getState().open?.request.video?.picture;
  if (frame) URL.revokeObjectURL(frame);
  usePictureEdit.setState({ open: null });
}
