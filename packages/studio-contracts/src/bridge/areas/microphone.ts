import { call } from '../entry.ts';

export const microphoneBridge = {
  /** Only after a press that the shell itself saw, on a control marked `data-microphone-control`. */
  'microphone:arm': call<() => true>(),
  'microphone:release': call<() => void>(),
};
