/*
 * Turns kinds of work, sums, days and single charges into the words that the usage page shows. The
 * functions keep no state; the moment, the time zone and the viewer come from the caller. Where
 * there is nothing worth saying, some return undefined, so a caller must be ready to leave the
 * place empty.
 */
import type { UsageCharge } from '@vantora/studio-contracts/account/usage.ts';
import type { Icon } from '@vantora/kit/icons/Icon.tsx';
import { clockDuration } from '@vantora/kit/marks/filmTime.ts';
import { videoPrice } from '@vantora/studio-contracts/making/prices.ts';
import type { ComponentProps } from 'react';
import { dayOf, type Sum } from './usageSums.ts';

interface Family {
  /** For one, and for all of a period. */
  one: string;
  all: string;
  icon: ComponentProps<typeof Icon>['name'];
  counts: (sum: Sum) => string;
}

const made = ({ count }: Sum) => `${count} made`;
const times = ({ count }: Sum) => (count === 1 ? 'once' : `${count} times`);
/**
 * Falls back to the number of pieces where `clockDuration` has no words for the seconds.
 */
const length = (sum: Sum) => clockDuration(sum.seconds) ?? made(sum);

const families: Record<string, Family> = {
  video: { one: 'Clip', all: 'Clips', icon: 'film', counts: made },
  agent: {
    one: 'Agent on credits',
    all: 'Agents on credits',
    icon: 'terminal',
    counts: ({ requests }) => `${requests} ${requests === 1 ? 'request' : 'requests'}`,
  },
  image: { one: 'Picture', all: 'Pictures', icon: 'image', counts: made },
  avatar: { one: 'Presenter', all: 'Presenters', icon: 'person', counts: made },
  voice: { one: 'Voice', all: 'Voices', icon: 'microphone', counts: length },
  music: { one: 'Music', all: 'Music', icon: 'music', counts: made },
  transcription: { one: 'Transcript', all: 'Transcripts', icon: 'script', counts: times },
  render: { one: 'Cloud export', all: 'Cloud exports', icon: 'cloud', counts: times },
};

/**
 * A kind that is not in the table still gets a name, an icon and a count, so a new one from the
 * service does not break the page.
 */
export const familyOf = (family: string): Family =>
  families[family] ?? { one: 'Other work', all: 'Other work', icon: 'info', counts: times };

const grouped = new Intl.NumberFormat('en-US');
export const figure = (credits: number): string => grouped.format(credits);

/** "3 minutes of new video": what credits are good for, made as most clips are. */
export function videoFor(credits: number): string | undefined {
  // Credits for one second. Without a price, or with a price of zero, the seconds become 0 and the
  // function returns undefined instead of dividing by zero.
  const { exact } = videoPrice({ duration: 1 }) ?? {};
  const seconds = exact ? Math.floor(credits / exact) : 0;
  // Rounds down, so it does not promise more than the credits pay for. If a second cost 10
  // credits, 590 would give 59 seconds, and 1190 would give 119 seconds and so "1 minute".
  const [count, unit] = seconds < 60 ? [seconds, 'second'] : [Math.floor(seconds / 60), 'minute'];
  return count > 0 ? `${figure(count)} ${unit}${count === 1 ? '' : 's'} of new video` : undefined;
}

/** Against what was spent before. Nothing where there is nothing to compare with. */
export function changeWords(now: number, was: number): string | undefined {
  if (was === 0) return undefined;
  const percent = Math.round(((now - was) / was) * 100);
  // The sign follows the rounded number: 1004 after 1000 is 0.4 percent and reads "0%", with no
  // plus. The minus is the typographic one, so the number's own hyphen is taken off by `Math.abs`.
  return percent === 0 ? '0%' : `${percent > 0 ? '+' : '\u2212'}${Math.abs(percent)}%`;
}

/** "today", "yesterday", "Wed 17 Dec". `now`: the moment that the list shows. */
export function dayName(day: string, now: string, timeZone: string): string {
  if (day === dayOf(now, timeZone)) return 'Today';
  const yesterday = new Date(Date.parse(now) - 86_400_000).toISOString();
  if (day === dayOf(yesterday, timeZone)) return 'Yesterday';
  return shortDay(day);
}

export function shortDay(day: string): string {
  // Noon in UTC, formatted in UTC as well, keeps the calendar day as it is. In the zone of the
  // machine, a day could turn into the one before or after.
  const date = new Date(`${day}T12:00:00Z`);
  return date
    .toLocaleDateString('en-GB', { weekday: 'short', day: 'numeric', month: 'short', timeZone: 'UTC' })
    .replace(',', '');
}

/** Who looks: their own charges say nobody's name. */
export interface Viewer {
  id?: string;
  name: string | null;
}

/** What stands under a charge's name. `viewer`: undefined where all charges are theirs. */
export function chargeParts(charge: UsageCharge, viewer: Viewer | undefined): string {
  const { actor, duration_s: seconds, family, model, models = [], requests } = charge;
  // False or undefined where there is nothing to add, such as an agent's single request; the
  // filter at the end drops it.
  const amount =
    family === 'agent'
      ? requests && requests > 1 && `${requests} requests`
      : typeof seconds === 'number' && clockDuration(seconds);
  // Ids decide wherever the viewer's is known, and names only where it is not. A charge without an
  // actor counts as somebody else's but has no name to show.
  const isOwn = !viewer || (viewer.id === undefined ? actor?.display_name === viewer.name : actor?.id === viewer.id);
  const others = !isOwn && actor?.display_name;
  return [models.length > 0 ? models.join(', ') : model, amount, others].filter(Boolean).join(' · ');
}
