import type { Seconds } from '@vantora/studio-contracts/units.ts';

const lastFrame: Seconds = 1 / 30;

/** The film's last moment has no picture of its own: everything is over by then. */
export const clearlyIn = (at: Seconds, length: Seconds): Seconds => Math.max(0, Math.min(at, length - lastFrame));
