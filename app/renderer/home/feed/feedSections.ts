import { momentRoles } from '@vantora/studio-contracts/moments/momentRoles.data.ts';
import { ideaOf, itemShape, type FeedItem } from './feedItem.ts';

/** What the list of ideas is narrowed to. */
export interface FeedPick {
  kind: string;
  part: string | undefined;
  /** A key of `shapes`. */
  shape?: string | undefined;
}

interface Chip {
  id: string;
  title: string;
  count: number;
}

export const everything: FeedPick = { kind: 'all', part: undefined };

/** A kind of video, and the part of it that an idea is for. */
const placeOf = ({ moment, template }: FeedItem): FeedPick => {
  if (template) return { kind: 'templates', part: template.section };
  return moment.role === 'a-roll' ? { kind: 'a-roll', part: undefined } : { kind: 'motion', part: moment.role };
};
const titles: Record<string, string> = { motion: 'Motion graphics', 'a-roll': 'Footage', templates: 'Templates' };
const partTitle = (part: string) => (Object.hasOwn(momentRoles, part) ? momentRoles[part as 'title'] : part);

/** Only what there are ideas for can be chosen. */
export function feedSections(items: readonly FeedItem[]): (Chip & { parts: Chip[] })[] {
  const places = items.map(placeOf);
  const sections = Object.entries(titles).flatMap(([id, title]) => {
    const own = places.filter(({ kind }) => kind === id);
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

const shapes = { wide: 'Wide', tall: 'Tall', square: 'Square' };

function shapeOf(item: FeedItem): keyof typeof shapes {
  const shape = itemShape(item);
  return shape > 1.1 ? 'wide' : shape < 0.9 ? 'tall' : 'square';
}

export function feedShapes(items: readonly FeedItem[]): Chip[] {
  const own = items.map(shapeOf);
  return Object.entries(shapes)
    .map(([id, title]) => ({ id, title, count: own.filter((one) => one === id).length }))
    .filter(({ count }) => count > 0);
}

export function itemsOf(items: readonly FeedItem[], { kind, part, shape }: FeedPick): FeedItem[] {
  return items.filter((item) => {
    const place = placeOf(item);
    return (
      (kind === everything.kind || place.kind === kind) &&
      (part === undefined || place.part === part) &&
      (shape === undefined || shapeOf(item) === shape)
    );
  });
}

/** Every word has to be somewhere in what is known of an idea; a name counts before the rest. */
export function findItems(items: readonly FeedItem[], words: string): FeedItem[] {
  const wanted = words.toLowerCase().split(/\s+/).filter(Boolean);
  if (wanted.length === 0) return [...items];
  const found = items.flatMap((item) => {
    const { details, name } = ideaOf(item);
    const { film = '', mechanic = '', role = '', why = '' } = item.moment ?? {};
    const all = [name, details, film, mechanic, partTitle(role), why].join('\n').toLowerCase();
    if (!wanted.every((word) => all.includes(word))) return [];
    return [{ item, inName: wanted.filter((word) => name.toLowerCase().includes(word)).length }];
  });
  return found.toSorted((a, b) => b.inName - a.inName).map(({ item }) => item);
}
