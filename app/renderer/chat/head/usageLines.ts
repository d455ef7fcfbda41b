/*
 * Turns an engine's usage numbers into short words for the screen. The moment of reading can be
 * passed in as `now`, and both reset texts share one way of writing a time.
 */
import type { EngineUsage } from '@vantora/studio-contracts/agents/engineList.ts';

/** "1.2k", "200k", "1M". */
export function shortNumber(value: number): string {
  // One decimal is kept only for scaled values under 10: 9960 becomes 9.96, rounds to 10 and reads
  // "10k".
  const [size, unit] = value >= 1e6 ? [1e6, 'M'] : value >= 1000 ? [1000, 'k'] : [1, ''];
  const scaled = value / size;
  return `${scaled < 10 && size > 1 ? Math.round(scaled * 10) / 10 : Math.round(scaled)}${unit}`;
}

/** "5-hour · 62% used · resets 18:30". */
export function usageLines({ windows }: EngineUsage, now = new Date()): string[] {
  return windows.map(({ label, resetsAt, usedPercent }) => {
    // A window without a reset time just loses that part of its line.
    const resets = resetsAt === undefined ? undefined : resetWords(new Date(resetsAt), now);
    return [label, `${Math.round(usedPercent)}% used`, resets && `resets ${resets}`].filter(Boolean).join(' · ');
  });
}

function resetWords(at: Date, now: Date): string {
  const time = at.toLocaleTimeString('en-GB', { hour: '2-digit', minute: '2-digit' });
  // The day is named only when the reset falls on another local date than `now`.
  if (at.toDateString() === now.toDateString()) return time;
  return `${at.toLocaleDateString('en-GB', { weekday: 'short', day: 'numeric', month: 'short' })}, ${time}`;
}

/** While the agent refuses work. */
export function limitLine({ hitResetsAt, hitWindow = 'Usage' }: EngineUsage, now = new Date()): string | undefined {
  // A limit whose reset has passed counts as over, even if the usage record still carries it.
  if (hitResetsAt === undefined || hitResetsAt < now.getTime()) return undefined;
  return `${hitWindow} limit reached · resets ${resetWords(new Date(hitResetsAt), now)}`;
}
