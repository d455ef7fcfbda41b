/** A folder and the names in it. */
export interface Candidate {
  sourcePath: string;
  names: string[];
}

/** One line of JSON to the walker. */
export interface WalkRequest {
  /** A real path. */
  home: string;
  /** The program that lists mounts; empty where the system keeps a table. */
  mountLister: string;
  roots: string[];
  /** Folders that are never entered, unless they are roots. */
  skip: string[];
  pruned: string[];
  packages: string[];
  markers: string[];
  /** A folder with this file holds films that ship with the app, not the person's. */
  films: string;
  remotion: boolean;
  /** A folder that takes longer is passed over. */
  stallMs: number;
  /** The part of the time in which the walker may use a processor. */
  cpu: number;
  budgetMs: number;
  /** Empty for none. */
  cache: string;
  watch: boolean;
}

export type WalkPlan = Omit<WalkRequest, 'home' | 'mountLister'> & { dev: number };

export interface WalkFinds {
  projects: Candidate[];
  remotion: Candidate[];
}

export interface WalkStats {
  wallMs: number;
  cpuMs: number;
  truncated: boolean;
  visited: number;
  /** Folders that were read anew. */
  listed: number;
  /** `remembered`: the watches told what had changed. */
  how: 'remembered' | 'listed';
}

export type WalkerMessage = WalkFinds | { done: true; stats: WalkStats };

/** What one look into a folder gives. */
export interface Listing {
  /** Names of the folders to walk on into. */
  kids: string[];
  listed?: { kind: keyof WalkFinds; names: string[] };
  /** Modification time, inode and count of links when it was read. */
  stamps: [m: number, i: number, n: number];
}
