import type { Seconds } from '@vantora/studio-contracts/units.ts';

/** As exact as agents are told times and places. */
export const rounded = (value: number) => Math.round(value * 100) / 100;

export const showSeconds = (time: Seconds) => `${rounded(time)}s`;
