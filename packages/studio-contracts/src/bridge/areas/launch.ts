import { call, event } from '../entry.ts';

/** A folder or a link that the app was started with, on its way to the screen. */
export interface Opening {
  name: string;
  /** 0 to 1. */
  fraction: number;
}

export const launchBridge = {
  'launch:notices': call<() => { graphicsOff: boolean; runtimeMissing: boolean; closedUnexpectedly: boolean }>(),
  /** What has been found damaged and put right, in sentences. Each is told once. */
  'launch:mended': call<() => string[]>({ tab: true }),
  'launch:mendedChanged': event<null>({ tab: true }),
  'launch:opening': call<() => Opening | null>(),
  'launch:openingChanged': event<Opening | null>(),
};
