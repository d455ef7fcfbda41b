/*
 * Answers a timeline query as text and as data. Each event gets a relation to the asked moment or
 * range, and those without one fall out; the rest are grouped by call and relation, sorted by
 * start and cut into pages. The group lines, relation pairs, warnings and listed events come from
 * the current page, while the counts cover all groups. followingLines alone goes back to the full
 * list, as it looks past the boundary. No state is kept between calls.
 */
import type { FilmEvent } from '@vantora/core/frame/inspection.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { rounded, showSeconds } from '@vantora/runs/prompt/numbers.ts';
import { elementLine } from './inspectText.ts';
import type { TimelineQuery } from './timelineQuery.ts';

/** An event with the place in a file where it is written. */
export interface SourcedEvent extends FilmEvent {
  /**
   * Without it the report says "source unknown", and an animation is also counted in the coverage
   * warning.
   */
  source?: { file: string; line: number };
}

/** What a query may have meant where it found nothing, or too much. */
interface Candidate extends Pick<FilmEvent, 'element'> {
  ref?: string;
}

interface AskedFilm {
  generation: string;
  seconds: Seconds;
  /** The page of the last answer was still good. */
  reused?: boolean;
  /**
   * When this is missing, the status reads "found" and there are no candidates.
   */
  missed?: { status: 'not_found' | 'ambiguous'; candidates: Candidate[] };
}

export interface TimelineAnswer {
  text: string;
  generation: string;
  reused: boolean;
  status: string;
  candidates: Candidate[];
  /**
   * Holds the events of the current page, whereas eventCount and groupCount cover every page.
   * sources has one entry, or none when the line is not known.
   */
  events: (Omit<Told, 'source'> & { sources: { file: string; line: number }[] })[];
  eventCount: number;
  groupCount: number;
  nextOffset: number | null;
  warnings: string[];
}

type Relation = 'starts' | 'ends' | 'crosses' | 'inside' | 'spans' | 'instant';
type Told = SourcedEvent & { relation: Relation };

const groupsPerPage = 40;
const mostMembers = 6;
const mostRelations = 12;
const authoredNote =
  'Authored values describe the original tween, not sampled state or reversed repeat direction; ? means unknown. Relative values and expressions are not resolved.';
/** Times closer than this are the same: below what a frame can show. */
const same = 1e-7;

/** What happens in the film at a moment, in a stretch of it, or where one action hands over to the next. */
export function timelineReport(all: readonly SourcedEvent[], query: TimelineQuery, film: AskedFilm): TimelineAnswer {
  // offset counts groups, not events, so the parts of one group are not torn over two pages.
  const { boundary, offset = 0 } = query;
  const events = all.flatMap((event): Told[] => {
    const relation = relationOf(event, query);
    return relation ? [{ ...event, relation }] : [];
  });
  const groups = groupEvents(events);
  const page = groups.slice(offset, offset + groupsPerPage);
  const shown = page.flat();
  // With 95 groups, offset 40 gives 80 as the next one, and offset 80 gives null, since 120 is
  // past the end. Exactly 80 groups end with the page at 40.
  const next = offset + groupsPerPage < groups.length ? offset + groupsPerPage : null;
  const { generation, reused = false, missed: { status = 'found', candidates = [] } = {} } = film;
  // Clips are left out of this count; it concerns animations alone.
  const unplaced = shown.filter(({ kind, source }) => kind === 'animation' && !source).length;
  const warnings = unplaced ? [`${unplaced} animations are made by code whose line is not known.`] : [];
  const lines = [
    `Timeline · global seconds · ${status}`,
    `generation: ${generation}`,
    ...candidates.map(({ ref = '?', element }) => `${ref} ${elementLine(element)}`),
    `Window: ${windowWords(query, film.seconds)}`,
    ...(boundary === undefined ? [] : [`Boundary ${showSeconds(boundary)}: what ends, starts or goes on there.`]),
    ...(page.length ? groupLines(page, boundary !== undefined) : ['Nothing happens there.']),
    ...(boundary === undefined ? [] : followingLines(all, shown, boundary)),
    ...relationLines(page),
    ...(next === null ? [] : [`More groups: repeat with offset=${next} and generation.`]),
    ...warnings.map((warning) => `Coverage: ${warning}`),
    ...(shown.some(({ values }) => Object.keys(values).length) ? [authoredNote] : []),
    'Motion that a style sheet, a canvas or a video makes is not listed: look at the frames for that.',
  ];
  return {
    text: lines.join('\n'),
    generation,
    reused,
    status,
    candidates,
    warnings,
    events: shown.map(({ source, ...event }) => ({ ...event, sources: source ? [source] : [] })),
    eventCount: events.length,
    groupCount: groups.length,
    nextOffset: next,
  };
}

/**
 * Undefined means that the event lies outside the window and is not told. For a moment of 2, an
 * event 2–3 starts, 1–2 ends, 1–3 crosses, 2–2 is instant and 3–4 is dropped.
 */
function relationOf({ start, end }: FilmEvent, { at, boundary, range }: TimelineQuery): Relation | undefined {
  const moment = at ?? boundary;
  if (moment !== undefined) {
    // The start is tested before the end, so that an event without length reads as instant and not
    // as ends.
    if (Math.abs(start - moment) <= same) return end - start <= same ? 'instant' : 'starts';
    if (Math.abs(end - moment) <= same) return 'ends';
    return start < moment && end > moment ? 'crosses' : undefined;
  }
  // Without any time the window is endless, so every event with finite times is inside or instant.
  const [from, to] = range ?? [-Infinity, Infinity];
  // Touching an edge is enough to stay in: for a range 2–4, an event 4–5 crosses. There 1–5 spans,
  // 2.5–3 is inside, and 1–4 crosses because spans needs both ends to lie beyond the range.
  if (end < from || start > to) return undefined;
  if (start >= from && end <= to) return end - start <= same ? 'instant' : 'inside';
  return start < from && end > to ? 'spans' : 'crosses';
}

function windowWords({ at, boundary, range }: TimelineQuery, length: Seconds): string {
  const of = `of ${showSeconds(length)}`;
  if (range) return `${showSeconds(range[0])} to ${showSeconds(range[1])} ${of}`;
  const moment = at ?? boundary;
  return moment === undefined ? `all ${of}` : `at ${showSeconds(moment)} ${of}`;
}

/**
 * Identifies an element across events. The file is part of it because two files may use the same
 * id; the selector with its index serves when there is neither id nor vnaId.
 */
const keyOf = ({ target }: FilmEvent['element']) =>
  `${target.sourceFile}:${target.id ?? target.vnaId ?? `${target.selector}[${target.selectorIndex}]`}`;

/** The parts of one call in the script are one line. */
function groupEvents(events: readonly Told[]): Told[][] {
  const groups = new Map<string, Told[]>();
  for (const [index, event] of events.entries()) {
    // The index keeps each clip a group of its own. The relation in the other key splits one call
    // whose parts stand differently to the moment, so every member of a group shares its relation.
    const key = event.kind === 'clip' ? `clip ${index}` : `${event.tween} ${event.relation}`;
    groups.set(key, [...(groups.get(key) ?? []), event]);
  }
  // The sort is stable: groups with the same start stay in the order in which their first events
  // came.
  return [...groups.values()].toSorted((a, b) => firstStart(a) - firstStart(b));
}

const firstStart = (group: readonly Told[]) => Math.min(...group.map(({ start }) => start));
const lastEnd = (group: readonly Told[]) => Math.max(...group.map(({ end }) => end));
/** Elements that read the same are one name, with their number. */
function namesOf(group: readonly FilmEvent[]): string[] {
  // Two steps: the Map first reduces several events of one element to one line, then equal lines
  // of different elements are counted. Three dots that all read div class="dot" become that line
  // with ×3.
  const lines = [...new Map(group.map(({ element }) => [keyOf(element), elementLine(element)])).values()];
  return [...new Set(lines)].map((line) => {
    const count = lines.filter((one) => one === line).length;
    return count > 1 ? `${line} ×${count}` : line;
  });
}
const span = ({ start, end }: { start: Seconds; end: Seconds }) => `${rounded(start)}–${showSeconds(end)}`;
const placeOf = ({ source }: SourcedEvent) => (source ? `${source.file}:${source.line}` : 'source unknown');

function groupLines(groups: readonly Told[][], isBoundary: boolean): string[] {
  // Gives undefined for no group, so the first group on a page gets a heading. Groups are sorted
  // by time, not by file, so a file's heading can come back further down.
  const headingOf = (group?: readonly Told[]) => group && `In ${JSON.stringify(group[0]!.element.target.sourceFile)}`;
  return groups.flatMap((group, place) => {
    // Stands for the group: kind and relation are the same for all its members, and the tween for
    // animations.
    const [first] = group as [Told];
    const names = namesOf(group);
    // Counts distinct names, not events: 6 names show 4 and "(+2 groups)".
    const who = `${names.slice(0, 4).join(', ')}${names.length > 4 ? ` (+${names.length - 4} groups)` : ''}`;
    const whole = span({ start: firstStart(group), end: lastEnd(group) });
    const head = [
      ...(headingOf(group) === headingOf(groups[place - 1]) ? [] : ['', headingOf(group)!]),
      `  ${whole} ${first.relation} ${first.kind} ${who} ${Object.keys(first.values).join(',')}`.trimEnd(),
    ];
    if (first.kind === 'clip') return head;
    // A second entry in the Set means that the members' values differ; the first one's values
    // would then be wrong for the others, so a note takes their place.
    const [values = '', others] = new Set(group.map((event) => JSON.stringify(event.values)));
    const how = [
      first.from && 'from',
      first.ease && `ease ${JSON.stringify(first.ease)}`,
      first.repeat && `repeat ${first.repeat}`,
    ];
    return [
      ...head,
      others
        ? '    authored values vary across events; inspect the per-event JSON values.'
        : `    ${[values.slice(0, 300), ...how].filter(Boolean).join(' ')}`,
      `    ${placeOf(first)}`,
      ...(isBoundary ? [`    targets: ${names.join(', ')}`, ...(group.length > 1 ? memberLines(group) : [])] : []),
      ...(group.length > 1 ? [`    ${repeatWords(group)}`] : []),
    ];
  });
}

/**
 * Tells the members' own times, which the joined span hides. Of 9 members, 6 are listed and 3 are
 * counted as omitted.
 */
function memberLines(group: readonly Told[]): string[] {
  const more = group.length - mostMembers;
  return [
    ...group
      .slice(0, mostMembers)
      .map((event) => `    ${elementLine(event.element)}: ${span(event)} ${event.relation}`),
    ...(more > 0 ? [`    ${more} more member intervals omitted; do not infer their exact timing from this span.`] : []),
  ];
}

/** Says that a line of the report stands for several short moves, and not for one long one. */
function repeatWords(group: readonly Told[]): string {
  const lengths = group.map(({ start, end }) => end - start);
  // Compared with a tolerance, because subtracting times leaves tiny rounding differences.
  const isEven = lengths.every((length) => Math.abs(length - lengths[0]!) <= same);
  // Equal starts count once: 0, 0.1, 0.2, 0.2 leaves two gaps of 0.1 and is regular. If all start
  // together there are no gaps, and the words say irregular or simultaneous.
  const starts = [...new Set(group.map(({ start }) => start))].toSorted((a, b) => a - b);
  const gaps = starts.slice(1).map((start, index) => start - starts[index]!);
  const isRegular = gaps.length > 0 && gaps.every((gap) => Math.abs(gap - gaps[0]!) <= 1e-4);
  const length = isEven ? `each ${showSeconds(lengths[0]!)}` : 'varying durations';
  const spacing = isRegular ? `approx. start spacing ${showSeconds(gaps[0]!)}` : 'irregular or simultaneous starts';
  return `${group.length} events; span is not continuous activity; ${length}; ${spacing}`;
}

/**
 * Compares the names of the properties, not their values: two moves of x share it whatever they
 * move it to.
 */
const shared = (a: FilmEvent, b: FilmEvent) => Object.keys(a.values).filter((name) => name in b.values);
const isSameElement = (a: FilmEvent, b: FilmEvent) => keyOf(a.element) === keyOf(b.element);

function followingLines(all: readonly SourcedEvent[], shown: readonly Told[], boundary: Seconds): string[] {
  // Animations that end at the boundary, cross it or are instant there. The ones that start there
  // are already what follows.
  const before = shown.filter(({ kind, relation }) => kind === 'animation' && relation !== 'starts');
  // A Set, because several earlier events can lead to the same next one, which is told once.
  const following = new Set<SourcedEvent>();
  for (const event of before) {
    // Searches all events, since a later action lies outside the asked moment and is not among the
    // shown ones. The earliest that shares the element and a property is taken.
    const next = all
      .filter((other) => other.start > boundary + same && isSameElement(event, other) && shared(event, other).length)
      .toSorted((a, b) => a.start - b.start)[0];
    if (next) following.add(next);
  }
  if (!following.size) return [];
  const lines = [...following]
    .slice(0, mostMembers)
    .flatMap((next) => [
      `  ${elementLine(next.element)}: ${span(next)} ${Object.keys(next.values).join(',')} ${placeOf(next)}`,
      ...before
        .filter((event) => isSameElement(event, next) && shared(event, next).length)
        .map(({ end }) => `    previous action ends ${showSeconds(end)}; ${contactWords(end - next.start)}.`),
    ]);
  const more = following.size - mostMembers;
  return [
    '',
    'Following actions (context only; these do NOT start at the queried boundary):',
    ...lines,
    ...(more > 0 ? [`  ${more} additional following actions omitted.`] : []),
  ];
}

/**
 * Takes the previous end minus the next start: 3.2 and 3 overlap by 0.2, 3 and 3 hand over, and 3
 * and 3.5 give -0.5, a gap.
 */
function contactWords(overlap: Seconds): string {
  if (overlap > same) return `overlap ${showSeconds(overlap)}`;
  return overlap >= -same
    ? 'endpoint handoff: NO duration overlap on this target'
    : 'NO duration overlap on this target';
}

/** Pairs that move the same thing of the same element at the same time, or hand it over. */
function relationLines(groups: readonly Told[][]): string[] {
  // Keyed by a pair of group places, so two groups with many members in common give one line. The
  // first pair found speaks for them.
  const lines = new Map<string, string>();
  const events = groups.flatMap((group, index) =>
    group.filter(({ kind }) => kind === 'animation').map((event) => ({ event, index })),
  );
  // Sorting by element first means that just events of the same element are compared.
  const byElement = new Map<string, typeof events>();
  for (const one of events) {
    const key = keyOf(one.event.element);
    byElement.set(key, [...(byElement.get(key) ?? []), one]);
  }
  for (const own of byElement.values()) {
    for (const [place, { event, index }] of own.entries()) {
      // Starts after the current place, so a pair is seen once and no event meets itself.
      for (const { event: other, index: otherIndex } of own.slice(place + 1)) {
        const key = `${index} ${otherIndex}`;
        // 1–3 and 2.5–4 give 0.5; 1–2 and 2–3 give 0, a touch; 1–2 and 3–4 give -1 and are
        // skipped.
        const overlap = Math.min(event.end, other.end) - Math.max(event.start, other.start);
        const properties = shared(event, other);
        if (lines.size >= mostRelations || lines.has(key) || overlap < -same || !properties.length) continue;
        // Has to be asked before the overlap: an instant in the middle of another interval gives 0
        // and would otherwise read as a touch at an endpoint.
        const isInstant = event.end - event.start <= same || other.end - other.start <= same;
        const contact = isInstant
          ? 'instantaneous action touches or occurs inside the other interval'
          : overlap > same
            ? 'intervals overlap'
            : 'touch at an endpoint only, no positive-duration overlap';
        lines.set(
          key,
          `Relation: ${span(event)} and ${span(other)} share targets and ${properties.join(',')}; ${contact}; not necessarily an error.`,
        );
      }
    }
  }
  return [...lines.values()];
}
