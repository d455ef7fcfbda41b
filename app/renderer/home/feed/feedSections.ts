import { momentRoles } from '@vantora/studio-contracts/moments/momentRoles.data.ts';
import { ideaOf, itemShape, type FeedItem } from './feedItem.ts';
import { feedForMode, type FeedMode } from './order/feedForMode.ts';

/** What the list of ideas is narrowed to. */
export interface FeedPick {
  kind: FeedMode | 'templates';
  part: string | undefined;
  /** A key of `shapes`. */
  shape?: string | undefined;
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
const titleOf = { all: 'All', new: 'New', ...titles };
/** Ways of cutting footage that an agent has a guide for. */
const FORMATS = 'formats';
const partTitles: Record<string, string> = { ...momentRoles, [FORMATS]: 'Formats' };
const partTitle = (part: string) => (Object.hasOwn(partTitles, part) ? partTitles[part]! : part);

/** The part of a film that an idea is for, and of footage the kind of idea that it is. */
function partOf({ moment, template }: FeedItem): string | undefined {
  if (template) return template.section;
  return moment.role === 'a-roll' ? moment.formatSkill && FORMATS : moment.role;
}

/** Only what there are ideas for can be chosen. */
export function feedSections(items: readonly FeedItem[]): Section[] {
  const sections = Object.entries(titles).flatMap(([kind, title]) => {
    const id = kind as keyof typeof titles;
    const own = itemsOfKind(items, id).map(partOf);
    const parts = [...new Set([...Object.keys(momentRoles), ...own.map((part) => part ?? '')])].map((part) => ({
      id: part,
      title: partTitle(part),
      count: own.filter((one) => one === part).length,
    }));
    // One that is all there is narrows nothing.
    const narrower = parts.filter(({ count, id: part }) => part && count > 0 && count < own.length);
    return own.length > 0 ? [{ id, title, count: own.length, parts: narrower }] : [];
  });
  return [{ id: everything.kind, title: titleOf.all, count: items.length, parts: [] }, ...sections];
}

/** The same with what came last, for whoever looks around without a film. */
export function feedKinds(items: readonly FeedItem[]): Section[] {
  const [all, ...sections] = feedSections(items);
  const count = itemsOfKind(items, 'new').length;
  return [all!, ...(count > 0 ? [{ id: 'new' as const, title: titleOf.new, count, parts: [] }] : []), ...sections];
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

/** What is chosen, as it is called, and how to choose without it. */
export function chosenWords({ kind, part, shape }: FeedPick): { name: string; without: Partial<FeedPick> }[] {
  const kindName = part === undefined ? titleOf[kind] : partTitle(part);
  return [
    ...(kind === everything.kind ? [] : [{ name: `Kind: ${kindName}`, without: everything }]),
    ...(shape === undefined ? [] : [{ name: `Shape: ${shapes[shape as 'wide']}`, without: { shape: undefined } }]),
  ];
}

function itemsOfKind(items: readonly FeedItem[], kind: FeedPick['kind']): readonly FeedItem[] {
  if (kind === 'all') return items;
  if (kind === 'templates') return items.filter(({ template }) => template);
  const moments = items.flatMap(({ moment }) => moment ?? []);
  const shown = new Set(feedForMode(moments, kind));
  return items.filter(({ moment }) => moment && shown.has(moment));
}

export function itemsOf(items: readonly FeedItem[], { kind, part, shape }: FeedPick): FeedItem[] {
  return itemsOfKind(items, kind).filter(
    (item) => (part === undefined || partOf(item) === part) && (shape === undefined || shapeOf(item) === shape),
  );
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
