import type { Epoch, Folder, Seconds } from '../units.ts';

/** A clip that was cut from a stream; it is a project. */
export interface StreamClip {
  path: Folder;
  /** Its hook once one is written. */
  title: string;
  /** Why the moment was picked: reasons with " + " between them. */
  why: string;
  /** In the recording. */
  peak?: Seconds;
  /** How often as much was written as usual. */
  ratio?: number;
  /** How loud it was. */
  db?: number;
  /** Of the clip that viewers made of it. */
  views?: number;
}

/** Where a stream is. */
export type StreamState =
  | { state: 'off' }
  | { state: 'connecting' }
  /** For a stream or a recording to begin. */
  | { state: 'waiting'; channel: string | null }
  | {
      state: 'live';
      /** When the recording began; nothing while none runs. */
      since?: Epoch;
      moments: number;
      built: number;
      /** Nothing where none is read. */
      chat: 'joining' | 'there' | 'lost' | null;
      replay: boolean;
    }
  /** Both 0 while moments are still looked for. */
  | { state: 'building'; done: number; of: number }
  | {
      state: 'ready';
      clips: StreamClip[];
      message: string;
      /** Whether the pictures could be looked at, where that was wished. */
      vision?: 'on' | 'unavailable';
    }
  | { state: 'failed'; message: string };

/** So many posts the person looks at first; after them, each waits for a while and can be stopped. */
export const approvalsWanted = 3;

export interface StreamPost {
  /** The clip's project. */
  path: Folder;
  title: string;
  state: 'pending' | 'awaiting' | 'posting' | 'posted' | 'refused' | 'stopped';
  /** While it waits for a yes. */
  description?: string;
  /** When one that is held back goes out. */
  at?: Epoch;
  /** Where it is to be seen. */
  url?: string;
  /** Why it did not go out. */
  code?: string;
}

/** What is posted of a stream's clips; there where the person has asked for it. */
export interface StreamPosting {
  autoPost: 'unavailable' | 'off' | 'asking' | 'on' | 'declined';
  postNote?: string;
  posts: StreamPost[];
  /** In this session; null before the first. */
  approved: number | null;
}

export type StreamClipsStatus = StreamState & Partial<StreamPosting>;

export interface StreamSettings {
  channel: string | null;
  /** Starts a recording when the stream begins. */
  autoRecord: boolean;
  /** Adds a caption, a title and the channel to each clip. */
  templates: boolean;
  autoPost: boolean;
  /** Looks for moments in the picture too, which is paid. */
  vision: boolean;
  /** "auto", or the id of an overlay. */
  overlay: string;
}

/** What can be offered here and now. */
export interface StreamOffers {
  hasPassword: boolean;
  canAutoPost: boolean;
  canSee: boolean;
}

export interface StreamConnect extends Omit<StreamSettings, 'channel'> {
  /** As it was typed. */
  channel: string;
  /** Left out: the saved one stays; empty: it is forgotten. */
  password?: string;
}

/** The sign-in with Twitch. The code and the name are only for the person's own page. */
export type TwitchView =
  /** `configured`: this build can sign in at all. */
  | { state: 'off'; configured: boolean }
  | { state: 'code'; userCode?: string; verificationUri?: string }
  | { state: 'connected'; login?: string }
  | { state: 'failed'; message: string };

/** Where a channel is seen, as people write it. */
export const channelAddress = (channel: string): string => `twitch.tv/${channel}`;
