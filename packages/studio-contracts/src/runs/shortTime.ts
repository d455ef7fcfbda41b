/*
 * Words a moment in the computer's local time, naming the day only when it is not today.
 */
import type { Epoch } from '../units.ts';

const dayMs = 24 * 60 * 60_000;
const midnightOf = (at: Epoch) => new Date(at).setHours(0, 0, 0, 0);

/** "3:05pm" today, "Tue 3:05pm" within a week, "Mar 4 3:05pm" further away. */
export function shortTime(at: Epoch, now: Epoch): string {
  const date = new Date(at);
  const time = date
    .toLocaleTimeString('en-US', { hour: 'numeric', minute: '2-digit' })
    .replaceAll(/\s/g, '')
    .toLowerCase();
  // Rounded because a day on which clocks change has 23 or 25 hours between its midnights.
  const days = Math.abs(Math.round((midnightOf(at) - midnightOf(now)) / dayMs));
  if (days === 0) return time;
  return `${date.toLocaleDateString('en-US', days < 7 ? { weekday: 'short' } : { month: 'short', day: 'numeric' })} ${time}`;
}
