import { call } from '../entry.ts';

export interface Moment {
  id: string;
  name?: string;
  still?: string;
  clip?: string;
  [detail: string]: unknown;
}

export const momentsBridge = {
  'moments:list': call<() => Moment[]>({ tab: true }),
  /** Answers the notes by which an agent makes the moment again; null when they cannot be had. */
  'moments:remix': call<(moment: Moment | string) => string | null>({ tab: true }),
  /** Null: offline. */
  'moments:videos': call<() => { videos: Moment[]; expiresAt: number } | null>({ tab: true }),
  'moments:exposed': call<(owner: string, personalized: boolean) => void>({ tab: true }),
};
