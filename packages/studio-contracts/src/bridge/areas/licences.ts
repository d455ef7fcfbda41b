import { call } from '../entry.ts';

/** The texts of the licences, as whoever made these things wrote them. */
export const licencesBridge = {
  'licences:ffmpeg': call<() => string>({ tab: true }),
  /** Of the models that are on this computer; empty where there are none. */
  'licences:models': call<() => string>({ tab: true }),
};
