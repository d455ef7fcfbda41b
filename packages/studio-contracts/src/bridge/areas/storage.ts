import { call } from '../entry.ts';

export const storageBridge = {
  /** What pages have stored is on the disk afterwards. */
  'storage:flush': call<() => void>(),
};
