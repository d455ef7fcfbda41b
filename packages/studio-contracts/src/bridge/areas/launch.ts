import { call, event } from '../entry.ts';

/** A project from outside the page, on its way to the screen. */
export interface Opening {
  name: string;
  /** 0 to 1. */
  fraction: number;
}
/** The fraction at which the project is here, and its film begins to load. */
export const PAGE_PHASE = 0.5;

export const launchBridge = {
  'launch:notices': call<() => { graphicsOff: boolean; runtimeMissing: boolean; closedUnexpectedly: boolean }>(),
  /** What has been found damaged and put right, in sentences. Each is told once. */
  'launch:mended': call<() => string[]>({ tab: true }),
  'launch:mendedChanged': event<null>({ tab: true }),
  'launch:opening': call<() => Opening | null>(),
  'launch:openingChanged': event<Opening | null>(),
};
