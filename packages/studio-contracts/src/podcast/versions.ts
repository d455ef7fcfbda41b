import type { Folder } from '../units.ts';
import type { EpisodeSeconds } from './clocks.ts';

/** The steps of an edit that versions can have in their own way, in the order in which they are made. */
export const versionPieces = ['cap', 'fill', 'cut', 'sound', 'grade', 'names', 'gfx', 'clips', 'notes'] as const;

export type VersionPiece = (typeof versionPieces)[number];

export interface VersionNode {
  id: string;
  parent: string | null;
  piece: VersionPiece;
  settings: Record<string, unknown>;
  label: string;
  summary: string;
}

/** A version is the way from the first piece to its last one; versions share the pieces that they have in common. */
export interface VersionTree {
  nodes: VersionNode[];
  /** The first is Main. `leaf`: null while it has no piece. */
  versions: { id: string; name: string; color: string; leaf: string | null }[];
  /** The one that is looked at. */
  active: string;
}

/** Lines, dots and pills of versions; the first is Main's. Each can be read on the pages' light and dark ground. */
export const versionColours = [
  '#7c8cf0',
  '#e0793f',
  '#3fa67a',
  '#c765b4',
  '#c79a2b',
  '#3f9fc4',
  '#d45a6a',
  '#8a9a3c',
] as const;

/** What a page says of a piece that was made. */
export interface MadePiece {
  piece: VersionPiece;
  settings: Record<string, unknown>;
  label?: string;
}

/** `all`: in every version that shares the piece. `new`: in a new version, and this one stays. */
export interface PieceChange {
  nodeId: string;
  settings: Record<string, unknown>;
  label: string;
  scope: 'all' | 'only' | 'new';
}

/** What the main process knows of a project's versions. */
export interface PodcastVersions {
  /** The project that Main lies in. */
  root: Folder;
  tree: VersionTree;
  /** By version. */
  folders: Record<string, Folder>;
  /** By version: pieces that are still to be made again. */
  pending: Record<string, string[]>;
  /** By version: how long making them will take, and whether there is nothing to make. */
  rebuild: Record<string, { ready: boolean; rebuildSeconds: number }>;
  seconds: Record<string, EpisodeSeconds | null>;
  /** By version: a sentence on what it still lacks. */
  lines?: Record<string, string>;
  /** By version: the clip that it is. */
  clips?: Record<string, string>;
  /** Made up from the pieces recorded so far: nobody has asked for versions yet. */
  implicit?: true;
}
