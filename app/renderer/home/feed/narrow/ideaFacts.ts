/*
 * Turns feed items and saved inspirations into the IdeaFacts that wallView filters, counts and
 * searches. factsOfItem reads an item; factsOfSaved builds on it when a moment or template is
 * attached, and otherwise uses source, shape and time of saving. Colours are handed in by poster,
 * so an idea has no colour value until one is known for its poster.
 */
import type { Inspiration } from '@vantora/studio-contracts/bridge/areas/inspirations.ts';
import { momentRoles } from '@vantora/studio-contracts/moments/momentRoles.data.ts';
import type { Epoch, Seconds } from '@vantora/studio-contracts/units.ts';
import { cutOf, footageCuts } from '../../../inspirations/footageCuts.data.ts';
import { ideaOf, isARoll, itemKey, itemShape, posterOf, type FeedItem } from '../feedItem.ts';
import { posterColours, type PosterColour } from './posterColours.data.ts';
import type { IdeaFacts } from './wallView.ts';

export interface Looks {
  colours: ReadonlyMap<string, PosterColour>;
  /** Those that came last. */
  fresh?: ReadonlySet<unknown>;
}

const dayMs = 86_400_000;
const sources = { link: 'Links', frame: 'Frames', upload: 'Your videos' };

/**
 * Both limits count as square: 1.1 is "Square", 1.11 is "Wide".
 */
function shapeName(shape: number): string {
  return shape > 1.1 ? 'Wide' : shape < 0.9 ? 'Tall' : 'Square';
}

function lengthName(seconds: Seconds): string {
  return seconds <= 4 ? 'Up to 4 s' : seconds <= 8 ? '4 to 8 s' : 'Longer';
}

/**
 * Counts spans of 24 hours, not calendar days: something saved 23 hours ago is "Today" even if
 * that was yesterday evening.
 */
function savedName(savedAt: Epoch): string {
  const days = (Date.now() - savedAt) / dayMs;
  return days < 1 ? 'Today' : days < 7 ? 'This week' : days < 31 ? 'This month' : 'Earlier';
}

/**
 * Lower case because wallView compares with lower-cased words. The line break keeps a word from
 * matching across two parts.
 */
function sayText(parts: readonly (string | undefined)[]): string {
  return parts.filter(Boolean).join('\n').toLowerCase();
}

/**
 * A missing or empty value becomes an empty list, so optionsOf offers no blank choice.
 */
const one = (value: string | undefined) => (value ? [value] : []);

/** `savedAt`: when the person has saved it, if they have. */
export function factsOfItem(item: FeedItem, { colours, fresh }: Looks, savedAt?: Epoch): IdeaFacts {
  const { details, name } = ideaOf(item);
  const { film, mechanic, role, seconds, why } = item.moment ?? {};
  const isFootage = item.moment !== undefined && isARoll(item.moment);
  const kind = item.template ? 'Templates' : isFootage ? 'Footage' : 'Motion graphics';
  // A role that momentRoles does not know is shown as it is.
  const part = item.template
    ? item.template.section
    : isFootage
      ? footageCuts[cutOf(item.moment) ?? '']?.label
      : role && (Object.hasOwn(momentRoles, role) ? momentRoles[role] : role);
  const colour = colours.get(posterOf(item) ?? '');
  // `fresh` is asked by identity, so it must hold the very moment objects of the items. A fresh
  // idea has two kinds, say "Footage" and "New", and is found under either.
  return {
    key: itemKey(item),
    title: name,
    text: sayText([name, details, kind, part, film, mechanic, why]),
    values: {
      kind: [kind, ...(fresh?.has(item.moment) ? ['New'] : [])],
      part: one(part),
      motion: one(isFootage ? undefined : mechanic),
      shape: [shapeName(itemShape(item))],
      colour: one(colour && posterColours[colour].title),
      length: one(seconds ? lengthName(seconds) : undefined),
      video: one(film),
      saved: one(savedAt === undefined ? undefined : savedName(savedAt)),
    },
  };
}

/** Of what is in no library. */
export function factsOfSaved(saved: Inspiration, { colours }: Looks): IdeaFacts {
  const { folders, moment, poster, savedAt, shape, template, title, url } = saved;
  const item = moment ? { moment } : template && { template };
  // Without `fresh`, so nothing gets "New" here.
  const own = item && factsOfItem(item, { colours }, savedAt);
  const colour = colours.get(poster);
  const kind = Object.hasOwn(sources, saved.source) ? sources[saved.source as 'link'] : '';
  // The key is the saved entry's own id, not itemKey. A colour known for the saved poster replaces
  // the item's; otherwise the item's stays.
  return {
    key: saved.id,
    title,
    text: sayText([title, url, kind, ...folders, own?.text]),
    values: {
      ...(own?.values ?? {
        kind: one(kind),
        shape: one(shape === undefined ? undefined : shapeName(shape)),
        saved: [savedName(savedAt)],
      }),
      ...(colour && { colour: [posterColours[colour].title] }),
    },
  };
}
