import { buildNumber } from '@vantora/studio-contracts/updates/buildNumber.ts';
import type { NamedFlags, UpdateEvent } from '../updateEvent.ts';
import type { CheckedFeed } from './releaseFeed.ts';

const longestNote = 140;
// oxlint-disable-next-line no-control-regex -- they are what is looked for
const control = /[\u0000-\u001f\u007f]/;

/** The makers' words beside the offer to go back, if they are fit to be shown. */
function badNoteOf(text: unknown): string | undefined {
  const note = typeof text === 'string' ? text.replaceAll(/\s+/g, ' ').trim() : '';
  return note && note.length <= longestNote && !control.test(note) ? note : undefined;
}

export function isBad({ bad }: Pick<CheckedFeed, 'bad'>, build: unknown): boolean {
  const number = buildNumber(build);
  return number !== undefined && Array.isArray(bad) && bad.some((one) => buildNumber(one) === number);
}

/** Where a copy of a bad build goes back to. */
function rollbackOf(feed: CheckedFeed, running: string): { to: string; note?: string } | undefined {
  const { goodBuild: to, badNote } = feed;
  const [good, now] = [buildNumber(to), buildNumber(running)];
  if (typeof to !== 'string' || good === undefined || now === undefined || good >= now) return undefined;
  if (!isBad(feed, running) || isBad(feed, to)) return undefined;
  const note = badNoteOf(badNote);
  return { to, ...(note !== undefined && { note }) };
}

/** Whether the running build is older than those that the makers have named. */
function namedFlags(running: string, { floor, major }: Pick<CheckedFeed, 'floor' | 'major'>): NamedFlags {
  const isBelow = (named: unknown) => (buildNumber(running) ?? Infinity) < (buildNumber(named) ?? -Infinity);
  const isBelowFloor = isBelow(floor);
  return { ...((isBelowFloor || isBelow(major)) && { major: true }), ...(isBelowFloor && { floor: true }) };
}

/** A trial build has no number: for it any other commit is newer. */
export function isNewer(feed: Pick<CheckedFeed, 'build' | 'sha'>, running: { label: string; sha: string }): boolean {
  const now = buildNumber(running.label);
  return feed.sha !== running.sha && (now === undefined || (buildNumber(feed.build) ?? -Infinity) > now);
}

export interface RunningCopy {
  label: string;
  sha: string;
  deb?: boolean;
  /** The person has picked this build, and stays on it. */
  keeps: (label: string) => boolean;
}

/** What one look at the feed comes to. */
export function checkVerdict(feed: CheckedFeed, running: RunningCopy): UpdateEvent {
  const { label } = running;
  const upToDate: UpdateEvent = { type: 'update-not-available', current: label };
  if (running.keeps(label)) return upToDate;
  // The published build is itself a bad one: nobody gets it, and who has it may go back.
  if ([feed.release, feed.build].some((build) => isBad(feed, build))) {
    const back = running.deb ? undefined : rollbackOf(feed, label);
    return back
      ? { type: 'rollback-offered', version: back.to, ...(back.note !== undefined && { note: back.note }) }
      : upToDate;
  }
  if (feed.build === label || !isNewer(feed, running)) return upToDate;
  return { type: 'update-downloaded', version: feed.build, ...namedFlags(label, feed) };
}
