import type { UsageCharge } from '@vantora/studio-contracts/account/usage.ts';

export interface Sum {
  credits: number;
  count: number;
  requests: number;
  seconds: number;
}

/** What the charges of a period come to. Kept up while they are read. */
export interface UsageSums extends Sum {
  /** By day, as `dayOf` names it. */
  days: Map<string, Sum>;
  families: Map<string, Sum>;
  members: Map<string, Sum>;
}

const none = (): Sum => ({ credits: 0, count: 0, requests: 0, seconds: 0 });

export const emptySums = (): UsageSums => ({ ...none(), days: new Map(), families: new Map(), members: new Map() });

/** A day of the person's own calendar: 2026-02-28. */
export function dayOf(time: string, timeZone: string): string {
  return new Intl.DateTimeFormat('en-CA', { timeZone, dateStyle: 'short' }).format(new Date(time));
}

export function addCharges(sums: UsageSums, charges: readonly UsageCharge[], timeZone: string): UsageSums {
  const next: UsageSums = {
    ...sums,
    days: new Map(sums.days),
    families: new Map(sums.families),
    members: new Map(sums.members),
  };
  for (const charge of charges) {
    Object.assign(next, plus(next, charge));
    addTo(next.days, dayOf(charge.created_at, timeZone), charge);
    addTo(next.families, charge.family, charge);
    if (charge.actor) addTo(next.members, charge.actor.display_name, charge);
  }
  return next;
}

const plus = ({ count, credits, requests, seconds }: Sum, charge: UsageCharge): Sum => ({
  credits: credits + charge.credits,
  count: count + 1,
  requests: requests + (charge.requests ?? 1),
  seconds: seconds + (charge.duration_s ?? 0),
});

const addTo = (sums: Map<string, Sum>, key: string, charge: UsageCharge) =>
  sums.set(key, plus(sums.get(key) ?? none(), charge));

/** Every day from the first to the last, also those on which nothing was spent. */
export function daysBetween(start: string, end: string, timeZone: string): string[] {
  const last = dayOf(end, timeZone);
  const days: string[] = [];
  for (let day = dayOf(start, timeZone); day <= last && days.length < 400; day = dayAfter(day)) days.push(day);
  return days;
}

function dayAfter(day: string): string {
  const date = new Date(`${day}T12:00:00Z`);
  date.setUTCDate(date.getUTCDate() + 1);
  return date.toISOString().slice(0, 10);
}
