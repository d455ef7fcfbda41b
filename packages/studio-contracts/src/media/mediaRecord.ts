import type { Epoch, ProjectPath, Seconds } from '../units.ts';

export type MediaKind = 'video' | 'audio' | 'image' | 'font' | 'other';

/** A line of .media/manifest.jsonl; the last line of a path wins. */
export interface MediaRecord {
  id: string;
  type: string;
  path: ProjectPath;
  source: string;
  description?: string;
  transparent?: boolean;
  provenance?: Record<string, unknown>;
}

export interface ListedMedia {
  path: ProjectPath;
  name: string;
  kind: MediaKind;
  sizeBytes: number;
  modifiedAtMs: Epoch;
  durationSeconds: Seconds | null;
  /** How often the film uses it. */
  usedCount: number;
  font?: Record<string, unknown>;
  agent?: 'made' | 'found';
  description?: string;
  folderOnly?: true;
  restorable?: Record<string, unknown>[];
  missing?: true;
}

/** A tile of the media shelf. */
export interface MediaTile extends Pick<
  ListedMedia,
  'name' | 'kind' | 'durationSeconds' | 'agent' | 'description' | 'restorable' | 'font' | 'missing'
> {
  key: string;
  url: string;
  hover: string;
  detail: string;
  sizeBytes: number | null;
  removable: boolean;
  added: number;
  drag?: Record<string, unknown>;
  place?: string;
  picture?: Record<string, unknown>;
  transcript?: string | { receivedBytes: number; totalBytes: number };
  /** Brings it into the project; null: it could not. */
  use?(): Promise<ProjectPath | null>;
}
