/*
 * Filters, sorts and counts the media of a project for the menus and the list. An `Arrangement`
 * holds one choice of kind, use and order, and the same `fits` tests serve both the filtering and
 * the counts, so the two agree on what a use means.
 */
import type { ListedMedia, MediaKind } from '@vantora/studio-contracts/media/mediaRecord.ts';

export const kindLabels: Record<MediaKind | 'all', string> = {
  all: 'All',
  video: 'Videos',
  image: 'Pictures',
  audio: 'Sounds',
  font: 'Fonts',
  other: 'Other files',
};

export const useLabels = { all: 'All', used: 'In the film', unused: 'Not in the film', missing: 'Missing' };

export const sortLabels = {
  video: 'As in the film',
  newest: 'Newest first',
  name: 'Name',
  size: 'Largest first',
};

export interface Arrangement {
  kind: keyof typeof kindLabels;
  use: keyof typeof useLabels;
  sort: keyof typeof sortLabels;
}

export const asItComes: Arrangement = { kind: 'all', use: 'all', sort: 'video' };

/**
 * The uses overlap: a missing file also counts as used or unused.
 */
const fits: Record<Arrangement['use'], (item: ListedMedia) => boolean> = {
  all: () => true,
  used: ({ usedCount }) => usedCount > 0,
  unused: ({ usedCount }) => usedCount === 0,
  missing: ({ missing }) => missing === true,
};

/**
 * Numbers compare by value, so "clip 2" comes before "clip 10"; case and accents make no
 * difference.
 */
const { compare: compareNames } = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });
const orders: Record<Exclude<Arrangement['sort'], 'video'>, (one: ListedMedia, other: ListedMedia) => number> = {
  newest: (one, other) => other.modifiedAtMs - one.modifiedAtMs,
  name: (one, other) => compareNames(one.name, other.name),
  size: (one, other) => other.sizeBytes - one.sizeBytes,
};

/** `items` come in the order of the film. */
export function arrangeMedia(items: readonly ListedMedia[], { kind, sort, use }: Arrangement, query = '') {
  // Spaces alone count as no query.
  const wanted = query.trim().toLowerCase();
  const shown = items.filter(
    (item) =>
      (kind === 'all' || item.kind === kind) &&
      fits[use](item) &&
      (wanted === '' || `${item.path}\n${item.name}`.toLowerCase().includes(wanted)),
  );
  // Files that compare equal keep the order of the film, as the sort is stable.
  return sort === 'video' ? shown : shown.toSorted(orders[sort]);
}

/** How many files each choice of the filter would show. */
export function countMedia(items: readonly ListedMedia[], kind: Arrangement['kind']) {
  // Kinds are counted over the whole list, uses only within the chosen kind. A kind without files
  // has no entry, but 'all' is there even at 0.
  const kinds = new Map<Arrangement['kind'], number>([['all', items.length]]);
  for (const item of items) kinds.set(item.kind, (kinds.get(item.kind) ?? 0) + 1);
  const ofKind = kind === 'all' ? items : items.filter((item) => item.kind === kind);
  const uses = (Object.keys(fits) as Arrangement['use'][]).map(
    (use) => [use, ofKind.filter(fits[use]).length] as const,
  );
  return { kinds, uses: new Map(uses) };
}
