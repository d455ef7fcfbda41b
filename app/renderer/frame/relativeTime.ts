import type { Epoch } from '@vantora/studio-contracts/units.ts';

const minuteMs = 60_000;

/** Words for a time in the past: "5 min ago", "yesterday", "12 Dec". */
export function relativeTime(then: Epoch, now: Epoch = Date.now()): string {
  const days = calendarDays(then, now);
  const minutes = Math.floor((now - then) / minuteMs);
  if (minutes < 1) return 'just now';
  if (minutes < 60) return `${minutes} min ago`;
  if (days === 0) return `${Math.floor(minutes / 60)} h ago`;
  if (days === 1) return 'yesterday';
  return days < 7 ? `${days} days ago` : dayOf(then, now);
}

/** The same for a narrow place: "5 min", "2 h", "3 d", "12 Dec". */
export function shortAge(then: Epoch, now: Epoch = Date.now()): string {
  const minutes = Math.floor((now - then) / minuteMs);
  if (minutes < 1) return 'now';
  if (minutes < 60) return `${minutes} min`;
  const days = calendarDays(then, now);
  if (days === 0) return `${Math.floor(minutes / 60)} h`;
  return days < 7 ? `${days} d` : dayOf(then, now);
}

/** By the calendar: a day is not always 24 hours long. */
function calendarDays(then: Epoch, now: Epoch): number {
  const day = (time: Epoch) => {
    const date = new Date(time);
    return Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()) / 86_400_000;
  };
  return day(now) - day(then);
}

/** "12 Dec", with its year where that is another one. */
export function dayOf(then: Epoch, now: Epoch = Date.now()): string {
  const thisYear = new Date(then).getFullYear() === new Date(now).getFullYear();
  return new Date(then).toLocaleDateString('en-GB', {
    day: 'numeric',
    month: 'short',
    ...(!thisYear && { year: 'numeric' }),
  });
}
