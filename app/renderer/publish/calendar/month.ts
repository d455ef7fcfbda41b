import type { Epoch } from '@vantora/studio-contracts/units.ts';

/** `month` counts from 0. */
export interface Month {
  year: number;
  month: number;
}

export interface DayCell {
  /** "2026-12-05" */
  key: string;
  day: number;
  inMonth: boolean;
}

const two = (part: number) => String(part).padStart(2, '0');
const keyOf = (year: number, month: number, day: number) => [year, two(month + 1), two(day)].join('-');
const dayMs = 86_400_000;

/** What the clocks of a zone show, told as if it were UTC. */
function wallTime(at: Epoch, timeZone: string): number {
  const parts = new Intl.DateTimeFormat('en-US', {
    ...{ timeZone, hourCycle: 'h23', year: 'numeric', month: 'numeric', day: 'numeric' },
    ...{ hour: 'numeric', minute: 'numeric', second: 'numeric' },
  }).formatToParts(at);
  const part = (name: string) => Number(parts.find(({ type }) => type === name)?.value);
  return Date.UTC(part('year'), part('month') - 1, part('day'), part('hour'), part('minute'), part('second'));
}

/** When a day begins in a zone. Its offset is that of the moment itself, also where the clocks change that night. */
function startOf(year: number, month: number, day: number, timeZone: string): Epoch {
  const wanted = Date.UTC(year, month, day);
  const guess = wanted - (wallTime(wanted, timeZone) - wanted);
  return guess - (wallTime(guess, timeZone) - wanted);
}

export const monthOf = (at: Epoch, timeZone: string): Month => {
  const shown = new Date(wallTime(at, timeZone));
  return { year: shown.getUTCFullYear(), month: shown.getUTCMonth() };
};

export const step = ({ month, year }: Month, by: number): Month => {
  const shown = new Date(Date.UTC(year, month + by));
  return { year: shown.getUTCFullYear(), month: shown.getUTCMonth() };
};

/** From its first moment to that of the next one. */
export const boundsOf = ({ month, year }: Month, timeZone: string) => ({
  start: new Date(startOf(year, month, 1, timeZone)).toISOString(),
  end: new Date(startOf(year, month + 1, 1, timeZone)).toISOString(),
});

export const dayKey = (at: Epoch, timeZone: string): string =>
  new Date(wallTime(at, timeZone)).toISOString().slice(0, 10);

/** Whole weeks from Sunday on, as many as the month needs. */
export function monthGrid({ month, year }: Month): DayCell[] {
  const offset = new Date(Date.UTC(year, month, 1)).getUTCDay();
  const days = new Date(Date.UTC(year, month + 1, 0)).getUTCDate();
  const first = Date.UTC(year, month, 1) - offset * dayMs;
  return Array.from({ length: Math.ceil((offset + days) / 7) * 7 }, (_, at) => {
    const date = new Date(first + at * dayMs);
    const [ownYear, ownMonth, day] = [date.getUTCFullYear(), date.getUTCMonth(), date.getUTCDate()];
    return { key: keyOf(ownYear, ownMonth, day), day, inMonth: ownMonth === month };
  });
}

/** No zone moves the day that a key names. */
export const dayWords = (key: string, locale?: string): string =>
  new Date(`${key}T12:00:00Z`).toLocaleDateString(locale, { timeZone: 'UTC', day: 'numeric', month: 'long' });
