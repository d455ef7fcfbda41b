/*
 * Gives projects without a poster the key of their review's picture, and later the picture for
 * such a key. A listing answers at once from what is known and starts a refresh in the background,
 * which calls `onChange` when a key has changed, so that the caller can list again. What is known
 * belongs to one account: a new identity gets a new map, and work that began with the old map
 * finds out by comparing the two.
 */
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';

import { type ReviewProject, type ThumbnailSource, createThumbnailCache, thumbnailSource } from './reviewThumbnail.ts';

export interface Reviews {
  /** Another text for another account or service; nothing while nobody is signed in. */
  identity: () => string | undefined;
  /** Changes with a project's review; null for a project without one. */
  stampOf: (project: string) => Promise<string | null>;
  reviewOf: (project: string) => Promise<ReviewProject | undefined>;
  /** The origin of a service on this computer; see `thumbnailSource`. */
  service?: () => string | undefined;
}

/**
 * What the last look found. It holds until the stamp changes or `askAgainAt` has passed; without a
 * source it still counts, so that a project without a picture is not asked about at each listing.
 */
interface Entry {
  stamp: string | null;
  source: ThumbnailSource | undefined;
  askAgainAt: Epoch;
}

const batchSize = 8;
const retryMs = 60_000;

/** Projects without a poster of their own show the picture of their review. No list waits for the service. */
export function createSharedThumbnails(reviews: Reviews, onChange: () => void, fetchImage = createThumbnailCache()) {
  let owner: string | undefined;
  let entries = new Map<string, Entry>();
  let wanted: string[] = [];
  let isRefreshing = false;

  /** One account never sees what was fetched for another. */
  function current() {
    if (reviews.identity() !== owner) [owner, entries] = [reviews.identity(), new Map()];
    return entries;
  }

  async function look(project: string, mine: typeof entries): Promise<boolean> {
    const [stamp, before] = [await reviews.stampOf(project), mine.get(project)];
    // The account may have changed during the wait for the stamp.
    if (current() !== mine || (before?.stamp === stamp && Date.now() < before.askAgainAt)) return false;
    const review =
      stamp === null
        ? undefined
        : await reviews.reviewOf(project).catch((failure: unknown) => noteError(failure, 'reviewThumbnail'));
    // Checked again after the second wait: a project that left the list meanwhile must not come
    // back into the map.
    if (current() !== mine || !wanted.includes(project)) return false;
    const source = review ? thumbnailSource(review, reviews.service?.()) : undefined;
    // A source lasts until its address expires; without one the next look waits a minute.
    mine.set(project, { stamp, source, askAgainAt: source?.expiresAt ?? Date.now() + retryMs });
    // A newly signed address for the same picture has the same key and so reports no change.
    return source?.key !== before?.source?.key;
  }

  async function refresh() {
    isRefreshing = true;
    const mine = current();
    // Works on a copy, since a listing may replace `wanted` meanwhile. Twenty projects go as 8, 8
    // and 4, with a change reported after each batch that had one.
    for (const waiting = [...wanted]; waiting.length && current() === mine;) {
      const looks = waiting.splice(0, batchSize).map((project) => look(project, mine).catch(() => false));
      if ((await Promise.all(looks)).includes(true)) onChange();
    }
    isRefreshing = false;
    // A listing for the new account started no refresh while this one ran, so it is made up for
    // here.
    if (current() !== mine && owner !== undefined) void refresh();
  }

  return {
    list(projects: RecentProject[]): RecentProject[] {
      const known = current();
      if (owner === undefined) return projects;
      const bare = projects.filter(
        ({ posterPath, folderGone, folderSilent }) => !posterPath && !folderGone && !folderSilent,
      );
      wanted = bare.map(({ realPath }) => realPath);
      for (const project of known.keys()) if (!wanted.includes(project)) known.delete(project);
      if (!isRefreshing) void refresh();
      return projects.map((project) => {
        const key = known.get(project.realPath)?.source?.key;
        return { ...project, sharedThumbnail: key ? { key } : null };
      });
    },

    async image(key: string): Promise<string | null> {
      const mine = current();
      const [project, entry] = [...mine].find(([, { source }]) => source?.key === key) ?? [];
      if (!project || !entry?.source) return null;
      // A failed stamp gives undefined, which equals no stored stamp, so the picture is not
      // fetched on a guess.
      const isSame = (await reviews.stampOf(project).catch(() => undefined)) === entry.stamp;
      const image = isSame ? await fetchImage(entry.source) : null;
      if (current() !== mine) return null;
      if (image) return image;
      // Dropping the source takes the key out of the next listing. The old stamp stays, so a
      // changed review is looked at without waiting for the minute to pass.
      mine.set(project, { ...entry, source: undefined, askAgainAt: Date.now() + retryMs });
      onChange();
      return null;
    },
  };
}
