import type { Seconds } from '@vantora/studio-contracts/units.ts';
import type { ChatEvent } from '../chat/chatLines.ts';
import { laughs } from './reasons.data.ts';

export const binSeconds: Seconds = 10;

export interface ChatBin {
  count: number;
  laughs: number;
  raid: boolean;
}

/** How much was written in each ten seconds of a recording. A stream can have a million messages; nobody keeps them. */
export type ChatBins = (ChatBin | undefined)[];

/** What counts of an event. */
export interface CountedEvent {
  laughs: boolean;
  raid: boolean;
}

export const countedEvent = (event: ChatEvent): CountedEvent => ({
  laughs: event.kind === 'msg' && laughs.test(event.text),
  raid: event.kind === 'raid',
});

export function countInto(bins: ChatBins, at: Seconds, event: CountedEvent): void {
  const bin = (bins[Math.floor(at / binSeconds)] ??= { count: 0, laughs: 0, raid: false });
  bin.count += 1;
  if (event.laughs) bin.laughs += 1;
  if (event.raid) bin.raid = true;
}
