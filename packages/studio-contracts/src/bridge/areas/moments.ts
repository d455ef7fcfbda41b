import { call } from '../entry.ts';

export const momentsBridge = {
  'moments:exposed': call<(owner: unknown, personalized: unknown) => void>({ tab: true }),
  'moments:list': call<() => unknown>({ tab: true }),
  'moments:remix': call<(momentOrIts: unknown) => unknown>({ tab: true }),
  'moments:videos': call<() => unknown>({ tab: true }),
};
