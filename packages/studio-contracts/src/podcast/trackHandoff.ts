import type { Epoch, Folder } from '../units.ts';

/** Each speaker of a talk that was recorded far apart has one of each, as their own computer has kept them. */
export type TrackKind = 'video' | 'audio';

/** Where a download went, when that is the folder of the podcast's session. */
export const PODCAST_SESSION = 'podcast session';

/** What became of a download. */
export type HandoffEvent = { at: Epoch; name: string } & (
  | {
      type: 'moved';
      kind: TrackKind;
      /** `PODCAST_SESSION`, or the project's folder name and the file's path in it. */
      to: string;
    }
  | { type: 'skipped'; reason: string }
);

export interface Speaker {
  name: string;
  video: boolean;
  audio: boolean;
}

/** How the import of single tracks stands. */
export interface TrackHandoff {
  enabled: boolean;
  /** Tracks become a podcast's session, and no media of the project. */
  podcast: boolean;
  session: { folder: Folder; speakers: Speaker[] } | null;
  sessionProject: Folder | null;
  /** Signed in, so that recordings can be picked from a list. */
  connected: boolean;
  extensionBundled: boolean;
  /** The person's copy of the browser extension. */
  extensionFolder: Folder | null;
  /** Where the person's browser saves downloads. */
  folder: Folder | null;
  watching: boolean;
  /** For which downloads are waited for. */
  projectPath: Folder | null;
  /** The newest first. */
  recent: HandoffEvent[];
}

/** A project of the site's, with what is known of its recordings. */
export interface RecordedProject {
  id: string;
  title: string;
  link: string | null;
  recordings: number;
  participants: string[];
  /** As the site writes it. */
  updatedAt: string | null;
}
