import type { Folder, Seconds } from '../units.ts';

/** Something in a video that somebody could put something of their own in the place of. */
export interface ReferenceInput {
  label: string;
  /** What it stands for in the video. */
  replaces: string;
  /** "person": a presenter. */
  kind: 'person' | 'logo' | 'product' | 'words' | 'other';
  /** Where it first shows. */
  from_s: Seconds;
  times: [from: Seconds, to: Seconds][];
}

/** What a model tells of a video that a new film shall follow. */
export interface ReferenceReading {
  /** Built on camera footage, or of motion graphics. */
  kind: 'aroll' | 'motion';
  title: string;
  inputs: ReferenceInput[];
}

/** A video of the web, on this computer now. */
export interface LinkedReference {
  /** The page may have it read, played and brought into a project. */
  path: string;
  name: string;
  /** The project that it was filmed from, where it is one that somebody has published. */
  source?: Folder;
}

export interface LinkProgress {
  url: string;
  /** `waiting`: the service is fetching it. `filming`: a published project becomes a video. */
  at: 'waiting' | 'downloading' | 'filming';
  /** 0 to 1, where it is known. */
  done?: number;
}

/** A video that the maker offers to follow, and one that was made after it. Posters and clips are addresses. */
export interface ReferenceOffer {
  id: string;
  name: string;
  /** Whose video it is. */
  handle?: string;
  /** One of many parts: the next one is made. */
  isSeries: boolean;
  /** Width by height. */
  ratio: number;
  seconds?: Seconds;
  /** The stretch that shows best what was taken over, in both videos. */
  shows?: { from: Seconds; until?: Seconds | undefined };
  reference: string;
  referencePoster?: string;
  result?: string;
  resultPoster?: string;
  /** What the maker has had read in it. */
  reading?: ReferenceReading;
}
