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
  /** A member's; kinds of work have theirs in the words of the page. */
  name?: string | undefined;
  /** Its credits: those of a kind by model, those of a member by kind. */
  parts: ReadonlyMap<string, number>;
}

/** What the charges of a period come to. Kept up while they are read. */
export interface UsageSums extends Sum {
  /** By day, as `dayOf` names it. */
  days: Map<string, Sum>;
  families: Map<string, Group>;
  /** By their id: two people may have one name. */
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
    if (actor) addToGroup(next.members, actor.id, family, charge, actor.display_name);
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

function addToGroup(groups: Map<string, Group>, key: string, part: string, charge: UsageCharge, name?: string) {
  const before = groups.get(key) ?? { ...none(), parts: new Map<string, number>() };
  const parts = new Map(before.parts).set(part, (before.parts.get(part) ?? 0) + charge.credits);
  groups.set(key, { ...plus(before, charge), parts, name });
}

/** The most expensive first, then by name. */
export const partsOf = ({ parts }: Group): [string, number][] =>
  [...parts].toSorted(([name, credits], [other, otherCredits]) => otherCredits - credits || name.localeCompare(other));

/** The top of the chart: three even steps of 1, 2 or 5 times a power of ten, none of them less than a credit. */
export function chartTop(most: number): number {
  const third = Math.max(1, most / 3);
  const power = 10 ** Math.floor(Math.log10(third));
  return 3 * power * ([1, 2, 5].find((step) => step * power >= third) ?? 10);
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
