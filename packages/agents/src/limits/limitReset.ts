/*
 * Reads from an agent's message when its usage limit ends. The forms are tried from the most exact
 * to the vaguest: epoch seconds, a time span, a full date, then a clock time with or without a
 * day, which is resolved against `now` in local time.
 */
import type { Epoch } from '@vantora/studio-contracts/units.ts';

const dayMs = 86_400_000;
const unitMs: Record<string, number> = { d: dayMs, h: 3_600_000, m: 60_000, s: 1000 };
const months = ['jan', 'feb', 'mar', 'apr', 'may', 'jun', 'jul', 'aug', 'sep', 'oct', 'nov', 'dec'];
const days = ['sun', 'mon', 'tue', 'wed', 'thu', 'fri', 'sat'];

const clock = String.raw`(\d{1,2})(?::(\d\d))? ?([ap])m\b`;
const stamp = String.raw`(\d{4}-\d\d-\d\d)[ T](\d\d:\d\d(?::\d\d)?)(?: ?(UTC|[+-]\d{4}))?`;
const told = new RegExp(
  String.raw`\b(?:resets?|try again) (?:at |on )?((?:([a-z]{3})(?: (\d{1,2})(?:st|nd|rd|th)?,?(?: (\d{4}),?)?)? )?${clock}|${stamp})`,
  'i',
);

/** When a usage limit ends, by the words of the agent: as it says it, and as a time where that is certain. */
export function limitReset(text: string, now: Epoch = Date.now()): { resets?: string; resetsAt?: Epoch } {
  const seconds = /limit reached\|(\d{10})\b/i.exec(text)?.[1];
  if (seconds) return { resetsAt: Number(seconds) * 1000 };
  const left = /\b(?:resets?|try again) (?:in|after) ((?:[\d.]+ ?[dhms][a-z]*,? ?(?:and )?)+)/i.exec(text)?.[1] ?? '';
  // "in 1h 30m" adds 3,600,000 and 1,800,000 to 5,400,000 ms. Without a span the sum is 0 and the
  // next form is tried.
  const leftMs = [...left.matchAll(/([\d.]+) ?([dhms])/gi)].reduce(
    (sum, [, count, unit]) => sum + Number(count) * unitMs[unit!.toLowerCase()]!,
    0,
  );
  if (leftMs) return { resetsAt: now + Math.ceil(leftMs) };

  const [, resets, name, day, year, hour, minute, half, date, time, zone] = told.exec(text) ?? [];
  if (!resets) return {};
  if (date) {
    const offset = zone === 'UTC' ? 'Z' : (zone?.replace(/(\d\d)$/, ':$1') ?? '');
    // "+0200" has become "+02:00"; without a zone the time counts as local. An impossible date
    // gives NaN, and then only the words are returned.
    const at = Date.parse(`${date}T${time}${offset}`);
    return { resets, ...(at && { resetsAt: at }) };
  }
  const at = new Date(now);
  // The remainder makes 12am hour 0 and 12pm hour 12.
  at.setHours((Number(hour) % 12) + (/p/i.test(half!) ? 12 : 0), Number(minute ?? 0), 0, 0);
  const month = months.indexOf(name?.toLowerCase() ?? '');
  const weekday = days.indexOf(name?.toLowerCase() ?? '');
  if (day && month >= 0) {
    at.setFullYear(Number(year ?? at.getFullYear()), month, Number(day));
    if (!year && at.getTime() <= now) at.setFullYear(at.getFullYear() + 1);
  } else if (weekday >= 0) {
    // On a Wednesday (3), "mon" (1) gives (1 - 3 + 7) % 7 = 5 days ahead. The same weekday gives
    // 0, and a week is added if that time has passed.
    at.setDate(at.getDate() + ((weekday - at.getDay() + 7) % 7));
    if (at.getTime() <= now) at.setDate(at.getDate() + 7);
  } else if (name) return { resets };
  else if (at.getTime() <= now) at.setDate(at.getDate() + 1);
  return { resets, ...(at.getTime() > now && { resetsAt: at.getTime() }) };
}
