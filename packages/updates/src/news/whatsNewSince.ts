import { buildNumber } from '@vantora/studio-contracts/updates/buildNumber.ts';
import type { ChangelogEntry } from '@vantora/studio-contracts/updates/updateStatus.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { unlessDamaged } from '@vantora/system/files/retryWhileBusy.ts';

export interface NewsSource {
  /** The running build; a copy without one has no news. */
  build: string | undefined;
  /** Its own entry, and those of all builds; nothing while they cannot be read. */
  read: () => Promise<ChangelogEntry | undefined>;
  changelog: () => Promise<ChangelogEntry[] | undefined>;
  /** What the app is called, where its first launch is celebrated. */
  installedAs: string | undefined;
}

type News = { installed: string } | (ChangelogEntry & { since?: ChangelogEntry[] });

/** What to tell after a launch; of each build once. `file`: the last build that was decided on. */
export async function whatsNewSince(file: string, { build, changelog, installedAs, read }: NewsSource) {
  if (!build) return null;
  const { build: seen } = (await unlessDamaged(readJsonOr(file, {}), {})) as { build?: unknown };
  if (seen === build) return null;
  if (typeof seen !== 'string') {
    await writeJson(file, { build });
    return installedAs === undefined ? null : { installed: installedAs };
  }
  const [own, all] = await Promise.all([read(), changelog()]);
  // The next launch tries again.
  if (!own || !all) return null;
  await writeJson(file, { build });
  return newsBetween(buildNumber(seen) ?? Infinity, own, all);
}

function newsBetween(seen: number, own: ChangelogEntry, all: readonly ChangelogEntry[]): News | null {
  const numberOf = (label: string | undefined) => buildNumber(label) ?? 0;
  const running = numberOf(own.build);
  // Whoever went back to an older build knows its news.
  if (Number.isFinite(seen) && seen > running) return null;
  const passed = all.filter(({ build }) => numberOf(build) > seen && numberOf(build) < running);
  const entries = [own, ...passed.toSorted((one, other) => numberOf(other.build) - numberOf(one.build))];

  /** What is told already: a build by itself, or by the first that repeats it. */
  const told = new Set(entries.flatMap(({ build, earlier }) => (earlier ? [] : numberOf(build))));
  const kept = entries.filter(({ earlier }) => {
    if (!earlier) return true;
    const repeated = numberOf(earlier);
    if (repeated <= seen || told.has(repeated)) return false;
    told.add(repeated);
    return true;
  });
  const news = kept.find(({ kind }) => !kind);
  if (!news) return null;
  const since = kept.filter((entry) => entry !== news);
  return { ...news, ...(since.length > 0 && { since }) };
}
