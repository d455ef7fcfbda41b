import { call } from '../entry.ts';

export const launchBridge = {
  'launch:notices': call<() => { graphicsOff: boolean; runtimeMissing: boolean; closedUnexpectedly: boolean }>(),
};
