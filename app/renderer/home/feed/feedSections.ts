/*
 * Sorts ideas into kinds and parts, once as chips with counts and once as the list that a pick
 * leaves. `feedSections` counts and `itemsOf` narrows, and both go through `itemsOfKind` and
 * `partOf`, so the number on a chip is the number of ideas its pick gives. Nothing is kept between
 * calls.
 */
import { momentRoles } from '@vantora/studio-contracts/moments/momentRoles.data.ts';
import { cutOf, footageCuts } from '../../inspirations/footageCuts.data.ts';
import type { FeedItem } from './feedItem.ts';
import { feedForMode, type FeedMode } from './order/feedForMode.ts';

/** What the list of ideas is narrowed to. */
export interface FeedPick {
  kind: FeedMode | 'templates';
  part: string | undefined;
}

interface Chip<Id extends string = string> {
  id: Id;
  title: string;
  count: number;
}

interface Section extends Chip<FeedPick['kind']> {
  parts: Chip[];
}

export const everything: FeedPick = { kind: 'all', part: undefined };

const titles = { motion: 'Motion graphics', 'a-roll': 'Footage', templates: 'Templates' };
const partTitles: Record<string, string> = momentRoles;
const partTitle = (part: string) =>
  footageCuts[part]?.label ?? (Object.hasOwn(partTitles, part) ? partTitles[part]! : part);

/** The part of a film that an idea is for, and of footage the kind of idea that it is. */
function partOf({ moment, template }: FeedItem): string | undefined {
  if (template) return template.section;
  return moment.role === 'a-roll' ? cutOf(moment) : moment.role;
}

/** Only what there are ideas for can be chosen. */
export function feedSections(items: readonly FeedItem[]): Section[] {
  const sections = Object.entries(titles).flatMap(([kind, title]) => {
    const id = kind as keyof typeof titles;
    const own = itemsOfKind(items, id).map(partOf);
    // Known roles come first and so set the order of the chips; parts found only among the ideas
    // follow. An idea without a part adds an empty id, which the filter below drops. Of 10 ideas,
    // a part with 4 stays and one with all 10 goes.
    const parts = [...new Set([...Object.keys(momentRoles), ...own.map((part) => part ?? '')])].map((part) => ({
      id: part,
      title: partTitle(part),
      count: own.filter((one) => one === part).length,
    }));
    // One that is all there is narrows nothing.
    const narrower = parts.filter(({ count, id: part }) => part && count > 0 && count < own.length);
    return own.length > 0 ? [{ id, title, count: own.length, parts: narrower }] : [];
  });
  return [{ id: everything.kind, title: 'All', count: items.length, parts: [] }, ...sections];
}

function itemsOfKind(items: readonly FeedItem[], kind: FeedPick['kind']): readonly FeedItem[] {
  if (kind === 'all') return items;
  if (kind === 'templates') return items.filter(({ template }) => template);
  const moments = items.flatMap(({ moment }) => moment ?? []);
  // Matched by identity: `feedForMode` has to hand back the same moment objects. Its order is lost
  // here, as the ideas keep the order of `items`.
  const shown = new Set(feedForMode(moments, kind));
  return items.filter(({ moment }) => moment && shown.has(moment));
}

export function itemsOf(items: readonly FeedItem[], { kind, part }: FeedPick): FeedItem[] {
  return itemsOfKind(items, kind).filter((item) => part === undefined || partOf(item) === part);
}
