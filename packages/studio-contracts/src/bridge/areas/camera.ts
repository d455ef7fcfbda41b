import { call } from '../entry.ts';

export const cameraBridge = {
  /** Only after a press that the shell itself saw; opens the camera for one request of the page. */
  'camera:arm': call<(sound?: boolean) => true>(),
  'camera:release': call<() => void>(),
};
