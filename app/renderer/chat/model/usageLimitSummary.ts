/*
 * Turns an agent's usage windows into a short summary: the share used, whether little is left, and
 * one line of text per limit. Windows that have already reset are dropped, and the rest are sorted
 * by what is left. A limit that has been hit overrides the figures and takes the first line.
 */
import type { EngineUsage } from '@vantora/studio-contracts/agents/engineList.ts';
import { shortTime } from '@vantora/studio-contracts/runs/shortTime.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';

const lowPercent = 15;

/** An agent's limits, the tightest first, one to a line. */
export function usageLimitSummary(
  usage: EngineUsage | undefined,
  now: Epoch,
): { used: number; low: boolean; label: string } | null {
  const { hitResetsAt = 0, hitWindow, windows = [] } = usage ?? {};
  const entries = windows
    .flatMap(({ label, resetsAt = 0, usedPercent }) => {
      // A window without a reset time counts as 0 and is dropped here too.
      if (resetsAt <= now) return [];
      const title = `${label.charAt(0).toUpperCase()}${label.slice(1)} limit`;
      // 87.6 used gives 12 left; 104 used gives 0, not -4.
      const left = Math.min(100, Math.max(0, Math.round(100 - usedPercent)));
      return [{ label, left, resetsAt, title, text: `${title} · ${left}% left · resets ${shortTime(resetsAt, now)}` }];
    })
    .sort((one, other) => one.left - other.left);
  if (hitResetsAt > now) {
    // Matched by label, else by the same reset time. With neither, the line says "Usage limit" and
    // all entries stay listed below it.
    const hit =
      entries.find(({ label }) => label === hitWindow) ?? entries.find(({ resetsAt }) => resetsAt === hitResetsAt);
    const first = `${hit?.title ?? 'Usage limit'} reached, resets ${shortTime(hitResetsAt, now)}`;
    return {
      used: 100,
      low: true,
      label: [first, ...entries.filter((one) => one !== hit).map(({ text }) => text)].join('\n'),
    };
  }
  const [least] = entries;
  // With 12 left this gives 88 used and low; exactly 15 left is not low.
  return least
    ? { used: 100 - least.left, low: least.left < lowPercent, label: entries.map(({ text }) => text).join('\n') }
    : null;
}
