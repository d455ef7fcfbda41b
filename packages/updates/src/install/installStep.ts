import type { CheckedFeed } from '../feed/releaseFeed.ts';
import { isBad, isNewer } from '../feed/verdict.ts';
import type { InstallProgress } from '../updateEvent.ts';
import { UpdateFailure } from '../updateFailure.ts';
import type { StallSettings, WholeEntry } from './download.ts';

/** What every system's install gets. Until `ready` has settled it leaves the installed app as it is. */
export interface InstallOrder {
  latest: CheckedFeed;
  running: { label: string; sha: string };
  /** The person has chosen this build: it may be an older one. */
  picked: boolean;
  /** What the install replaces. */
  dest: string;
  onProgress: (progress: InstallProgress) => void;
  /** Settles when the app may restart. */
  ready: () => Promise<void>;
  /** The new build is in place. */
  committed: () => Promise<void>;
  log: (line: string) => void;
  signal: AbortSignal;
  stall?: StallSettings;
}

/** Downloads a build, proves it and puts it in its place. Answers what runs it from now on. */
export type InstallStep = (order: InstallOrder) => Promise<string>;

/** What a feed names for this copy, if it is whole and may replace the running build. Signed, but still outside input. */
export function checkEntry({ latest, running, picked }: InstallOrder): WholeEntry {
  const { build, bytes, release = build, sha, sha256, url } = latest;
  const isWhole =
    typeof url === 'string' &&
    URL.canParse(url) &&
    /^https?:$/.test(new URL(url).protocol) &&
    typeof sha256 === 'string' &&
    /^[\da-f]{64}$/.test(sha256) &&
    Number.isSafeInteger(bytes) &&
    (bytes as number) > 0;
  if (!isWhole)
    throw new UpdateFailure('feed', `latest.json names no whole download for ${build}`, { detail: 'no_entry' });
  if (build === running.label)
    throw new UpdateFailure('other', `${build} is already running`, { detail: 'already_running' });
  if (!picked && isBad(latest, build))
    throw new UpdateFailure('feed', `${build} is marked bad`, { detail: 'marked_bad' });
  // A kind of copy may get an older build than the release: that one must be newer too.
  if (!picked && ![release, build].every((one) => isNewer({ build: one, sha }, running)))
    throw new UpdateFailure('other', `${release} is not newer than ${running.label}`, { detail: 'not_newer' });
  return { build, url, sha256, bytes: bytes as number };
}

/** The one moment in which the installed app changes. An abort before it leaves everything as it was. */
export async function commitSwap(
  swap: () => Promise<void>,
  { ready, committed, signal }: Pick<InstallOrder, 'ready' | 'committed' | 'signal'>,
): Promise<void> {
  await ready();
  signal.throwIfAborted();
  await swap();
  await committed();
}
