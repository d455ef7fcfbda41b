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

export type StreamClipsStatus =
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
