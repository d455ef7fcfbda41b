import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { DragEvent } from 'react';

/** What the shelf does for its tiles and rows. The same object as long as the film is open. */
export interface ShelfActions {
  /** `beside`: a video stands beside the one that is shown. */
  open: (item: ListedMedia, beside: boolean) => void;
  /** Shows it large, among all that the shelf lists. */
  view: (item: ListedMedia) => void;
  /** Into the request that the person writes. */
  use: (item: ListedMedia) => void;
  /** Takes the whole selection along when it is a part of it. */
  drag: (event: DragEvent<HTMLElement>, path: ProjectPath, item?: ListedMedia) => void;
  move: (path: ProjectPath, target: ProjectPath, isFolder: boolean) => void;
  /** Where a file or folder can go. */
  placesFor: (path: ProjectPath, isFolder: boolean) => ProjectPath[];
  /** Answers whether it is gone; the shelf tells why not. */
  remove: (path: ProjectPath) => Promise<boolean>;
  below: (folder: ProjectPath) => ProjectPath[];
  /** Null: no name is being typed any more. */
  rename: (path: ProjectPath | null) => void;
  renamed: (from: ProjectPath, to: ProjectPath, byKey: boolean) => void;
  newFolder: (parent: ProjectPath) => void;
  createFolder: (parent: ProjectPath, typed: string) => Promise<{ path: ProjectPath } | { error: string }>;
  endFolder: (made: ProjectPath | null, byKey: boolean) => void;
}
