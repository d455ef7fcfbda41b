import { call } from '../entry.ts';

export const cameraBridge = {
  'camera:arm': call<(sound?: boolean, pressed?: string) => boolean>(),
  'camera:release': call<() => void>(),
};
