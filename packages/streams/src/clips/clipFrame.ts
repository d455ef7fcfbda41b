import type { Seconds, Size } from '@vantora/studio-contracts/units.ts';

/** Clips are made for phones. */
export const clipFrame: Size = { width: 1080, height: 1920 };
export const framesPerSecond = 30;
export const sampleRate = 48_000;
/** The white flash between the teaser and the clip. */
export const flashSeconds: Seconds = 0.2;
/** How long the picture stands at the peak. */
export const freezeSeconds: Seconds = 0.4;
