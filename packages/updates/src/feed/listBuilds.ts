import { buildNumber } from '@vantora/studio-contracts/updates/buildNumber.ts';
import type { UpdateBuilds } from '@vantora/studio-contracts/updates/updateStatus.ts';
import { type ReleaseFolder, releaseFiles } from './releaseFeed.ts';
import { isBad } from './verdict.ts';

const mostBuilds = 20;

/** The builds that this kind of copy could be switched to, newest first. */
export async function listBuilds(releases: ReleaseFolder, key: string): Promise<UpdateBuilds['builds']> {
  const [changelog, latest] = await Promise.all([
    releases.notes(releaseFiles.changelog),
    releases.feed(releaseFiles.latest, 'x64'), // of which only the marks count
  ]);
  const entries = (Array.isArray(changelog) ? changelog : []) as { build?: unknown; date?: unknown; title?: unknown }[];
  const found = await Promise.all(
    entries
      .filter((entry) => buildNumber(entry?.build) !== undefined)
      .slice(0, mostBuilds)
      .map(async ({ build, date, title }) => {
        const label = build as string;
        // One whose own feed cannot be read, or is another's, cannot be installed either.
        const feed = await releases.feed(releaseFiles.feedOf(label), key).catch(() => undefined);
        if (feed?.build !== label) return [];
        const text = (value: unknown) => (typeof value === 'string' ? value : '');
        const row = { build: label, date: text(date), title: text(title), holds: feed.pins === true };
        return [{ ...row, ...(isBad(latest, label) && { bad: true as const }) }];
      }),
  );
  return found.flat();
}
