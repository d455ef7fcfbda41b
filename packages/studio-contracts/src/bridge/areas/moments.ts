import type { MomentRole } from '../../moments/momentRoles.data.ts';
import type { Epoch, Seconds, Size } from '../../units.ts';
import { call } from '../entry.ts';

/** A short piece of somebody's film, to begin from. What has no library behind it may be only an id. */
export interface Moment {
  id: string;
  name?: string;
  still?: string;
  clip?: string;
  /** A key of `momentRoles`. */
  role?: MomentRole;
  /** The still in the size of a tile, and how the piece looks once it has settled. */
  tile?: string;
  settled?: string;
  /** Pixels. */
  shape?: Size;
  seconds?: Seconds;
  /** When it came into the library. */
  added?: Epoch;
  featured?: boolean;
  /** Its place among the others: the lower ones first. */
  rank?: number;
  /** How often it was shown, seen and added. */
  shown?: number;
  seen?: number;
  adds?: number;
  /** What moves in it, and how; what of it is exchanged in a remix. */
  mechanic?: string;
  swapSlot?: string;
  position?: string;
  /** Only of footage: the way in which it is cut. */
  formatSkill?: string;
  film?: string;
  why?: string;
  /** Whose it is. */
  x?: MomentAuthor;
  bundle?: { sha256: string; bytes: number };
  [detail: string]: unknown;
}

export interface MomentAuthor {
  url: string;
  handle: string;
  name?: string;
  avatar?: string;
  followers?: number;
  views?: number;
  likes?: number;
}

export const momentsBridge = {
  'moments:list': call<() => Moment[]>({ tab: true }),
  /** Answers the notes by which an agent makes the moment again; null when they cannot be had. */
  'moments:remix': call<(moment: Moment | string) => string | null>({ tab: true }),
  /** Null: offline. */
  'moments:videos': call<() => { videos: Moment[]; expiresAt: number } | null>({ tab: true }),
  'moments:exposed': call<(owner: string, personalized: boolean) => void>({ tab: true }),
};
