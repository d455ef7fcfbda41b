import type { UsageCharge } from '@vantora/studio-contracts/account/usage.ts';

/** The person's own. */
export const tz = Intl.DateTimeFormat().resolvedOptions().timeZone;

export interface Sum {
  credits: number;
  count: number;
  requests: number;
  seconds: number;
}

export interface Group extends Sum {
  /** Its credits: those of a kind by model, those of a member by kind. */
  parts: ReadonlyMap<string, number>;
}

/** What the charges of a period come to. Kept up while they are read. */
export interface UsageSums extends Sum {
  /** By day, as `dayOf` names it. */
  days: Map<string, Sum>;
  families: Map<string, Group>;
  members: Map<string, Group>;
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
    const { actor, family, model, models = [] } = charge;
    addToGroup(next.families, family, model ?? models.join(', '), charge);
    if (actor) addToGroup(next.members, actor.display_name, family, charge);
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

function addToGroup(groups: Map<string, Group>, key: string, part: string, charge: UsageCharge) {
  const before = groups.get(key) ?? { ...none(), parts: new Map<string, number>() };
  const parts = new Map(before.parts).set(part, (before.parts.get(part) ?? 0) + charge.credits);
  groups.set(key, { ...plus(before, charge), parts });
}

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
