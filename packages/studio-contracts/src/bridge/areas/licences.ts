import { call } from '../entry.ts';

export const licencesBridge = {
  'licences:ffmpeg': call<() => void>({ tab: true }),
  'licences:models': call<() => void>({ tab: true }),
};
