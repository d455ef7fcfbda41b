import { call } from '../entry.ts';

export const launchBridge = {
  'launch:notices': call<() => unknown>(),
};
