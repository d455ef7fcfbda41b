/*
 * Judges a whole list of graphics against the words and facts of a cut, and gathers every
 * complaint as a sentence that starts with the graphic's id where it concerns one. Entries of a
 * wrong shape are reported and set aside, and removed ones are ignored. The rest are tied to their
 * words, then tested one by one for source, name, counts and spoken words, and together for
 * overlaps, number and repeats. It reads no files: the catalog and the people are handed in.
 */
import type { EpisodeSeconds } from '@vantora/studio-contracts/podcast/clocks.ts';
import { graphicKinds, listItems } from '@vantora/studio-contracts/podcast/graphicKinds.data.ts';
import type { Graphic, GraphicSource } from '@vantora/studio-contracts/podcast/graphics.ts';
import { entryProblem, isGraphic, isRecord, sourceKinds, sources } from './checkEntry.ts';
import { type CutWord, type Placed, placeGraphics, registerOf } from './cutWords.ts';
import { countWords, numbersSaid, unsaidWords } from './saidWords.ts';

interface CutFacts {
  duration: EpisodeSeconds;
  /**
   * A missing or unknown name falls back to the steady register.
   */
  register?: string | null | undefined;
  /** The names of Who's who; unknown without it. */
  people?: readonly string[];
  /** Items that fit as graphics. */
  catalog: readonly string[];
}

const mostMomentId = 40;
/**
 * The first character must be a letter or digit; hyphens and underscores may only follow.
 */
export const isMomentId = (id: unknown): id is string =>
  typeof id === 'string' && id.length <= mostMomentId && /^[\dA-Za-z][\w-]*$/.test(id);

/** The Moment that a graphic borrows from, made or not. */
export const momentOf = ({ source }: Graphic): string | undefined => source.moment?.id ?? source.custom?.moment;

/**
 * In a cut of 60 s, words that end at 60.04 pass and words that end at 60.06 are late.
 */
const toleranceSeconds = 0.05;

/** Sentences for the agent that wrote the list; none: it can be drawn as it is. */
export function checkGraphics(entries: readonly unknown[], words: readonly CutWord[], facts: CutFacts): string[] {
  const { duration } = facts;
  const register = registerOf(facts.register);
  const ofEntries = entries.flatMap((entry, place) => {
    const problem = entryProblem(entry);
    // A removed entry is not reported, even when its shape is wrong.
    if (!problem || (isRecord(entry) && entry.removed === true)) return [];
    const id = isRecord(entry) && typeof entry.id === 'string' ? entry.id : '';
    // Without a usable id the entry is named by its place, counted from 1.
    return [`${id || `entry ${place + 1} of the list`}: ${problem}`];
  });
  const standing = entries.filter(isGraphic).filter(({ removed }) => !removed);
  // Only the later ones are reported: of the ids a, b, a it is the third entry that is told to
  // change.
  const twice = standing.filter(({ id }, place) => standing.findIndex((one) => one.id === id) < place);
  const { placed } = placeGraphics(standing, words);
  const ofGraphics = standing.flatMap((graphic) => {
    // Compared by object and not by id, so that two graphics with the same id each find their own
    // place.
    const place = placed.find((one) => one.graphic === graphic);
    const problems = place ? graphicProblems(place, facts) : ['its words are not in the cut; tie it to words that are'];
    return problems.map((problem) => `${graphic.id}: ${problem}`);
  });
  const late = placed
    .filter(({ end }) => end > duration + toleranceSeconds)
    .map(
      ({ graphic }) =>
        `${graphic.id}: its words end after the cut's last second (${duration} s); tie it to words inside the cut`,
    );
  return [
    ...ofEntries,
    ...twice.map(({ id }) => `${id}: another graphic has this id; give each its own`),
    ...ofGraphics,
    ...late,
    ...overlaps(placed, register.minHold),
    ...tooMany(placed, duration, register),
    ...repeats(placed),
  ];
}

function graphicProblems({ graphic, words }: Placed, facts: CutFacts): string[] {
  return [
    ...sourceProblem(graphic, facts.catalog),
    ...nameProblem(graphic, facts.people),
    ...countProblems(graphic),
    ...unsaid(graphic, words),
  ];
}

function sourceProblem({ kind, source }: Graphic, catalog: readonly string[]): string[] {
  const given: GraphicSource = source ?? {};
  // Only objects count as named. The tests below can rely on there being exactly one source, and
  // the first that fails is the one reported.
  const named = sourceKinds.filter((one) => isRecord(given[one]));
  if (named.length === 0) return [`has no source; give it one of ${sources}`];
  if (named.length > 1) return [`has ${named.join(' and ')} as its source; keep one`];
  if (given.drawn && !graphicKinds[kind].isDrawn)
    return [`a ${kind} cannot be drawn; give it a catalog, Moment or custom source`];
  if (given.catalog && !catalog.includes(given.catalog.item))
    return [`"${given.catalog.item}" is not a catalog item for graphics; pick one from podcast.findGraphicItems`];
  if (given.picture && kind !== 'broll') return ['only a b-roll takes a picture; make it b-roll or draw it'];
  if (given.picture && !given.picture.path && !given.picture.wanted)
    return ['its picture needs a path or a wanted description'];
  if (given.matte && kind !== 'behind') return ['only a behind graphic takes a matte; draw it or make it behind'];
  // Only the form of the id is tested here; checkList compares it with the Moments that exist.
  if (given.custom?.moment !== undefined && !isMomentId(given.custom.moment))
    return [`its custom Moment must be an id from podcast.findMoments, at most ${mostMomentId} characters`];
  return [];
}

/**
 * Makes case and spacing irrelevant: "  Guest   One " and "guest one" are the same.
 */
const nameKey = (name: string) => name.trim().replaceAll(/\s+/g, ' ').toLowerCase();

function nameProblem({ kind, text = '' }: Graphic, people: readonly string[] | undefined): string[] {
  // With no list of people the name cannot be judged and passes; with an empty list every name is
  // reported.
  if (kind !== 'name' || !people || people.some((name) => nameKey(name) === nameKey(text))) return [];
  const others = people.length ? `use one of ${people.join(', ')}` : 'it has no one yet';
  return [`"${text}" is not a name from Who's who; ${others}`];
}

function countProblems({ figures = [], items = [], kind, text = '' }: Graphic): string[] {
  const facts = graphicKinds[kind];
  const count = countWords(text);
  // Kinds without a words range skip this test. Both ends of the range are allowed.
  if ('words' in facts && (count < facts.words[0] || count > facts.words[1]))
    return [`its text has ${count} words, but a ${kind} takes ${facts.words[0]} to ${facts.words[1]} words`];
  if (kind === 'chart' && !figures.length) return ['a chart needs figures; give it the figures that are said'];
  if (kind !== 'list') return [];
  const { fewest, most, words } = listItems;
  if (items.length < fewest || items.length > most)
    return [`a list has ${fewest} to ${most} items, not ${items.length}; say how many it should have`];
  // Unlike the tests above, this reports every item that fails, not just the first.
  return items
    .filter((item) => countWords(item) < 1 || countWords(item) > words)
    .map((item) => `list item "${item}" has ${countWords(item)} words, but each takes 1 to ${words} words`);
}

function unsaid({ figures = [], items = [], kind, text = '' }: Graphic, words: readonly CutWord[]): string[] {
  if (!graphicKinds[kind].isSaid) return [];
  const said = words.map((word) => word.text);
  const isOrAre = (missing: readonly unknown[]) => (missing.length > 1 ? 'are' : 'is');
  if (kind === 'chart') {
    // The numbers are read both plainly and scaled, and a figure passes when either reading has
    // it. The match is exact, so 12 does not stand for 12.5.
    const numbers = new Set([...numbersSaid(said), ...numbersSaid(said, { scaled: true })]);
    const missing = figures.map(({ value }) => value).filter((value) => !numbers.has(value));
    if (!missing.length) return [];
    return [`${missing.join(', ')} ${isOrAre(missing)} not said between its words; use figures from that stretch`];
  }
  const missing = unsaidWords(kind === 'list' ? items : [text], said);
  if (!missing.length) return [];
  const quoted = missing.map((word) => `"${word}"`).join(', ');
  return [`${quoted} ${isOrAre(missing)} not said between its words; use words from that stretch`];
}

const zoneOf = ({ graphic }: Placed) => graphicKinds[graphic.kind].zone;

function overlaps(placed: readonly Placed[], minHold: number): string[] {
  // The order by start is what lets the inner loop stop early; toSorted leaves the list that was
  // passed in as it is.
  const inOrder = placed.toSorted((one, other) => one.start - other.start);
  return inOrder.flatMap((earlier, place) => {
    const problems: string[] = [];
    for (const later of inOrder.slice(place + 1)) {
      // Everything after this one starts later still, so the rest is clear too. If minHold were 2
      // and the earlier words ended at 10, a start at 12 would be fine and one at 11.9 would not.
      if (later.start >= earlier.end + minHold) break;
      const zones = [zoneOf(earlier), zoneOf(later)];
      // Graphics in different zones may be seen together, unless one of them fills the whole
      // picture.
      if (zones[0] !== zones[1] && !zones.includes('whole picture')) continue;
      // The complaint goes to the later graphic, and the earlier one is what it runs into.
      const [id, other] = [later.graphic.id, earlier.graphic.id];
      problems.push(
        `${id}: overlaps ${other} in the ${zones[1]}; leave ${minHold} s after ${other}'s words or move one`,
      );
    }
    return problems;
  });
}

/** A few are fine in any cut, however short. */
const alwaysFine = 4;

function tooMany(
  placed: readonly Placed[],
  duration: EpisodeSeconds,
  { label, perMinute }: ReturnType<typeof registerOf>,
) {
  // If perMinute were 2, a cut of 150 s would take 5 graphics; one of 60 s would come to 2 and is
  // raised to 4.
  const most = Math.max(alwaysFine, Math.ceil((duration / 60) * perMinute));
  if (placed.length <= most) return [];
  return [
    `the list has ${placed.length} graphics, but a ${label.toLowerCase()} cut of ${Math.round(duration)} s takes ${most}; keep those that help the viewer most`,
  ];
}

/** Who speaks may be said again later; anything else is worth showing once. */
function repeats(placed: readonly Placed[]): string[] {
  const shown = new Map<string, string>();
  return placed.flatMap(({ graphic: { id, items, kind, text } }) => {
    // Items come before text wherever they are given. A graphic with neither has nothing to
    // compare and is skipped.
    const words = nameKey(items?.join(' ') ?? text ?? '');
    if (kind === 'name' || !words) return [];
    // The kind is part of the key, so the same words may be shown once in each kind.
    const key = `${kind} ${words}`;
    const other = shown.get(key);
    // The first id stays in the map, so a third showing is also compared with the first.
    shown.set(key, other ?? id);
    return other === undefined ? [] : [`${id}: shows the same as ${other}; keep one`];
  });
}
