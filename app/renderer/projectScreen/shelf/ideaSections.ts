/*
 * Sorts ideas into kinds and parts for the filter chips, and narrows the list to the chosen one.
 * Both go through `placeOf`, so a chip's count agrees with the number of items its pick yields.
 */
import { momentRoles } from '@vantora/studio-contracts/moments/momentRoles.data.ts';
import type { FeedItem } from '../../home/feed/feedItem.ts';

/** What the list of ideas is narrowed to. */
export interface IdeaPick {
  kind: string;
  part: string | undefined;
}

interface Chip {
  id: string;
  title: string;
  count: number;
}

export const everything: IdeaPick = { kind: 'all', part: undefined };

/** A kind of video, and the part of it that an idea is for. */
const placeOf = ({ moment, template }: FeedItem): IdeaPick => {
  // A template goes by its section, whatever role its moment has.
  if (template) return { kind: 'templates', part: template.section };
  return moment.role === 'a-roll' ? { kind: 'a-roll', part: undefined } : { kind: 'motion', part: moment.role };
};
const titles: Record<string, string> = { motion: 'Motion graphics', 'a-roll': 'Footage', templates: 'Templates' };
/**
 * `hasOwn` keeps a part named like an inherited property, say 'constructor', from finding
 * something that is no title.
 */
const partTitle = (part: string) => (Object.hasOwn(momentRoles, part) ? momentRoles[part as 'title'] : part);

/** Only what there are ideas for can be chosen. */
export function ideaSections(items: readonly FeedItem[]): (Chip & { parts: Chip[] })[] {
  const places = items.map(placeOf);
  const sections = Object.entries(titles).flatMap(([id, title]) => {
    const own = places.filter(({ kind }) => kind === id);
    // The Set puts the known roles first in their own order, then other parts as they first
    // appear. A missing part becomes '' and is filtered out below, yet its idea still counts for
    // the section.
    const parts = [...new Set([...Object.keys(momentRoles), ...own.map(({ part }) => part ?? '')])].map((part) => ({
      id: part,
      title: partTitle(part),
      count: own.filter((one) => one.part === part).length,
    }));
    return own.length > 0
      ? [{ id, title, count: own.length, parts: parts.filter(({ count, id: part }) => part && count) }]
      : [];
  });
  return [{ id: everything.kind, title: 'All', count: items.length, parts: [] }, ...sections];
}

export function itemsOf(items: readonly FeedItem[], { kind, part }: IdeaPick): FeedItem[] {
  if (kind === everything.kind) return [...items];
  return items.filter((item) => {
    const place = placeOf(item);
    // Without a part, the whole kind is meant.
    return place.kind === kind && (part === undefined || place.part === part);
  });
}
