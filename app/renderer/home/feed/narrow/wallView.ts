import { facetKeys, facets, type FacetKey } from './facets.data.ts';

/** What the filter knows of one idea. */
export interface IdeaFacts {
  key: string;
  title: string;
  /** All that words can find it by, in lower case. */
  text: string;
  values: { readonly [Facet in FacetKey]?: readonly string[] | undefined };
}

/** Values that are wanted, by facet. `not`: motions that are left out. */
export type Picks = { readonly [Facet in FacetKey | 'not']?: readonly string[] };

/** One of the picks. */
export interface Condition {
  key: FacetKey;
  value: string;
  out: boolean;
}

export interface WallView {
  everything: readonly IdeaFacts[];
  words: readonly string[];
  count: number;
  /** Whether an idea passes, by its key. */
  keep: (key: string) => boolean;
  /** How many would pass without the words. */
  wordless: number;
  /** How well an idea fits the words; the higher ones come first. */
  score?: (key: string) => number;
}

export const labelOf = ({ key, out, value }: Condition): string =>
  `${facets[key].label}: ${out ? `without ${value}` : value}`;

const hasPicked = (values: readonly string[] | undefined): values is readonly string[] => Boolean(values?.length);

/** `but`: without what is picked there. */
function passes({ values }: IdeaFacts, picks: Picks, but?: FacetKey): boolean {
  return facetKeys.every((key) => {
    const own = values[key] ?? [];
    if (key === 'motion' && own.some((value) => picks.not?.includes(value))) return false;
    const wanted = picks[key];
    return key === but || !hasPicked(wanted) || own.some((value) => wanted.includes(value));
  });
}

const says = ({ text }: IdeaFacts, words: readonly string[]) => words.every((word) => text.includes(word));

const wordsOf = (query: string): string[] => query.toLowerCase().split(/\s+/).filter(Boolean);

export function wallView(everything: readonly IdeaFacts[], query: string, picks: Picks): WallView {
  const words = wordsOf(query);
  const picked = everything.filter((idea) => passes(idea, picks));
  const kept = new Map(picked.filter((idea) => says(idea, words)).map((idea) => [idea.key, idea]));
  return {
    everything,
    words,
    count: kept.size,
    keep: (key) => kept.has(key),
    wordless: picked.length,
    ...(words.length > 0 && { score: (key) => scoreOf(kept.get(key), words) }),
  };
}

/** A name counts before the rest, and most where it begins with the word. */
function scoreOf(idea: IdeaFacts | undefined, words: readonly string[]): number {
  const title = idea?.title.toLowerCase() ?? '';
  return words.reduce((sum, word) => sum + (title.startsWith(word) ? 3 : title.includes(word) ? 2 : 0), 0);
}

/** The values of a facet, each with how many ideas would pass if it were picked. */
export function optionsOf({ everything, words }: WallView, picks: Picks, key: FacetKey): [string, number][] {
  const counts = new Map<string, number>();
  for (const idea of everything) {
    const passing = says(idea, words) && passes(idea, picks, key) ? 1 : 0;
    for (const value of idea.values[key] ?? []) counts.set(value, (counts.get(value) ?? 0) + passing);
  }
  return [...counts];
}

export function conditionsOf(picks: Picks): Condition[] {
  return facetKeys.flatMap((key) => [
    ...(picks[key] ?? []).map((value) => ({ key, value, out: false })),
    ...(key === 'motion' ? (picks.not ?? []).map((value) => ({ key, value, out: true })) : []),
  ]);
}

const toggled = (values: readonly string[] = [], value: string) =>
  values.includes(value) ? values.filter((one) => one !== value) : [...values, value];

export const withToggled = (picks: Picks, key: FacetKey, value: string): Picks => ({
  ...picks,
  [key]: toggled(picks[key], value),
});

export function without(picks: Picks, { key, out, value }: Condition): Picks {
  const place = out ? 'not' : key;
  return { ...picks, [place]: picks[place]?.filter((one) => one !== value) ?? [] };
}

/** Wanted, then left out, then as it was. */
export function motionPressed(picks: Picks, value: string): Picks {
  const { motion = [], not = [] } = picks;
  if (motion.includes(value)) return { ...picks, motion: toggled(motion, value), not: [...not, value] };
  return not.includes(value) ? { ...picks, not: toggled(not, value) } : { ...picks, motion: [...motion, value] };
}

/** The one condition without which most ideas come back. */
export function bestRemoval({ everything, words }: WallView, picks: Picks) {
  return conditionsOf(picks)
    .map((condition) => {
      const less = without(picks, condition);
      return { condition, count: everything.filter((idea) => says(idea, words) && passes(idea, less)).length };
    })
    .filter(({ count }) => count > 0)
    .toSorted((a, b) => b.count - a.count)[0];
}

export interface Suggestion {
  key: FacetKey;
  value: string;
  /** The one of the query that names it. */
  word: string;
}

const shortestWord = 3;
const mostSuggestions = 4;

/** Values that words of the query name, as "map" names "Maps". */
export function suggestionsFor({ everything, words }: WallView, picks: Picks): Suggestion[] {
  const long = words.filter((word) => word.length >= shortestWord);
  if (long.length === 0) return [];
  const inForce = everything.filter((idea) => passes(idea, picks));
  const found = facetKeys.flatMap((key) => {
    const values = new Set(inForce.flatMap((idea) => idea.values[key] ?? []));
    return [...values].flatMap((value) => {
      const word = long.find((one) =>
        value
          .toLowerCase()
          .split(/\s+/)
          .some((part) => part.startsWith(one)),
      );
      return word && !picks[key]?.includes(value) ? [{ key, value, word }] : [];
    });
  });
  return found.slice(0, mostSuggestions);
}

export const withoutWord = (query: string, word: string): string =>
  query
    .split(/\s+/)
    .filter((one) => one.toLowerCase() !== word)
    .join(' ');
