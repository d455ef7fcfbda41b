import type { Epoch } from '@vantora/studio-contracts/units.ts';

const unitMs: Record<string, number> = { d: 86_400_000, h: 3_600_000, m: 60_000, s: 1000 };

/** When a usage limit ends, by the words of the agent: as it says it, and as a time where that is certain. */
export function limitReset(text: string, now: Epoch = Date.now()): { resets?: string; resetsAt?: Epoch } {
  const stamp = /limit reached\|(\d{10})\b/i.exec(text)?.[1];
  if (stamp) return { resetsAt: Number(stamp) * 1000 };
  const [, how, words] = /(?:resets?|try again) (at |on |in |after )?((?:[^\n.·(]|\.\d){2,60})/i.exec(text) ?? [];
  const resets = words?.trim();
  if (!resets || !/\d/.test(resets)) return {};
  if (how === 'in ' || how === 'after ') {
    const ms = [...resets.matchAll(/([\d.]+) ?([dhms])/g)].reduce(
      (sum, [, count, unit]) => sum + Number(count) * unitMs[unit!]!,
      0,
    );
    return ms ? { resetsAt: now + Math.ceil(ms) } : {};
  }
  const clock = /^(\d{1,2})(?::(\d\d))? ?([ap])m$/i.exec(resets);
  if (clock) {
    const at = new Date(now);
    at.setHours((Number(clock[1]) % 12) + (/p/i.test(clock[3]!) ? 12 : 0), Number(clock[2] ?? 0), 0, 0);
    if (at.getTime() <= now) at.setDate(at.getDate() + 1);
    return { resets, resetsAt: at.getTime() };
  }
  const dated = /\b\d{4}\b/.test(resets) ? Date.parse(resets.replace(/(\d)(?:st|nd|rd|th)/, '$1')) : Number.NaN;
  return { resets, ...(dated > now && { resetsAt: dated }) };
}
