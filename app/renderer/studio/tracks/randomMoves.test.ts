/*
 * Plays thousands of random drags and trims on one film, each on the result of the one before, and
 * looks for faults after each. A drag runs through planDrag and planMoves, a trim through trimClip
 * and planRippleAfterTrim. Both end in applied, which sets the new times and stacking and arranges
 * the rows again. Every choice draws from one seeded sequence, so another draw anywhere changes
 * all moves after it.
 */
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { expect, test } from 'vitest';
import { clips } from './clips.testkit.ts';
import { planMoves } from './clipMoves.ts';
import { placesAfter, planDrag } from './planDrag.ts';
import { collectSnapTargets } from './snapping.ts';
import { stackingAfter, type Placed } from './stacking.ts';
import { arrangeClips, rowsOf } from './trackRows.ts';
import { endOf, hasChanged, planRippleAfterTrim, trimClip } from './trims.ts';

const MOVES = 10_000;
const ROUNDING: Seconds = 3e-3;

/**
 * The product stays below 2 ** 53, where whole numbers are still exact; a much larger multiplier
 * would round and spoil the sequence.
 */
let seed = 7;
/** From 0 to below 1, always the same ones. */
const random = () => (seed = (seed * 1_664_525 + 1_013_904_223) % 2 ** 32) / 2 ** 32;

/** Seven clips a row, some side by side and some apart; a sound is linked to its picture. */
const film = clips(
  ...['ground', 'photo', 'title', 'voice', 'song'].flatMap((name, row) =>
    Array.from({ length: 7 }, (_, at): Parameters<typeof clips>[number] => {
      // Rows 0 and 3 share links at even places, so "ground 2" goes with "voice 2~".
      const links = row % 3 === 0 && at % 2 === 0 && { linkId: `link ${at}` };
      // Lengths go 6, 5, 4 and round again: the first clip ends at 6, where the second starts, but
      // the second ends at 11 and the third starts at 12.
      return [
        row < 3 ? `${name} ${at}` : `${name} ${at}~`,
        row,
        at * 6,
        at * 6 + 6 - (at % 3),
        { zIndex: row, ...links },
      ];
    }),
  ),
);

/** What a person would see at once: clips on one another in a row, and a lower row's picture over an upper one's. */
function faultsOf(elements: readonly TimelineElement[]): string[] {
  const faults: string[] = [];
  const order = elements
    .map((clip, place) => ({ clip, place }))
    .toSorted((one, other) => one.clip.start - other.clip.start);
  order.forEach(({ clip, place }, at) => {
    // Asked as a negated "good", so that NaN in a start or duration is a fault too.
    if (!(clip.start >= 0 && clip.duration >= 0.1)) faults.push(`${clip.id} from ${clip.start} for ${clip.duration}`);
    for (const next of order.slice(at + 1)) {
      // The order is by start, so once one clip starts after this one's end, the rest do too.
      // ROUNDING lets neighbours overlap by up to 3 milliseconds.
      if (next.clip.start >= endOf(clip) - ROUNDING) break;
      if (next.clip.track === clip.track) faults.push(`${clip.id} and ${next.clip.id} lie on one another`);
      if (clip.tag === 'audio' || next.clip.tag === 'audio') continue;
      // With equal zIndex the later one in the list is in front, which is why the list must keep
      // its order through all moves.
      const isInFront = clip.zIndex - next.clip.zIndex || place - next.place;
      if (isInFront > 0 !== clip.track < next.clip.track)
        faults.push(`${clip.id} and ${next.clip.id}: the lower is seen`);
    }
  });
  return faults;
}

function moved(elements: readonly TimelineElement[], clip: TimelineElement): TimelineElement[] {
  // One drag in five takes other clips along, each with a chance of one in ten; linked ones come
  // in any case.
  const chosen = random() < 0.2 ? 0.1 : 0;
  const moving = elements.filter(
    (one) => one === clip || (clip.linkId && one.linkId === clip.linkId) || random() < chosen,
  );
  const standing = elements.filter((one) => !moving.includes(one));
  const rows = rowsOf(elements);
  const targets = collectSnapTargets(standing, new Set(), 10);
  // Up to 15 seconds either way, but not before 0. With five rows the pointer lies between -0.5
  // and 5.5, so it also gets above the first row and below the last.
  const wanted = { start: Math.max(0, clip.start + (random() - 0.5) * 30), row: random() * (rows.length + 1) - 0.5 };
  const plan = planDrag({ clip, moving, standing, rows, targets, pixelsPerSecond: 20 }, wanted);
  const moves = new Map(
    planMoves({ dragged: clip, moving, elements, rows, ...plan })!.map((one) => [one.element, one.updates]),
  );
  return applied(elements, placesAfter(plan, clip, moving, elements), (one) => ({
    start: moves.get(one)?.start ?? one.start,
    authoredTrack: moves.get(one)?.track ?? one.authoredTrack,
  }));
}

function trimmed(elements: readonly TimelineElement[], clip: TimelineElement): TimelineElement[] {
  const trim = trimClip(clip, random() < 0.5 ? 'start' : 'end', (random() - 0.5) * 6, elements);
  if (!hasChanged(trim)) return [...elements];
  // Clips that close up after the trim get their start from here, which in timesOf goes before the
  // trim's own; the duration still comes from the trim.
  const closing = new Map(planRippleAfterTrim(elements, [trim])?.map(({ element, start }) => [element, start]));
  const timesOf = (one: TimelineElement) => {
    const { start, duration } = one === clip ? trim : one;
    return { start: closing.get(one) ?? start, duration };
  };
  const changed = elements.filter((one) => one === clip || closing.has(one));
  const placed = changed.map((one) => [one.key!, { ...timesOf(one), row: one.track }] as const);
  return applied(elements, new Map(placed), timesOf);
}

function applied(
  elements: readonly TimelineElement[],
  placed: ReadonlyMap<string, Placed>,
  change: (clip: TimelineElement) => Partial<TimelineElement>,
) {
  // Clips that stackingAfter does not name keep their zIndex.
  const order = new Map(stackingAfter(elements, placed).map(({ key, zIndex }) => [key, zIndex]));
  return arrangeClips(elements.map((one) => ({ ...one, ...change(one), zIndex: order.get(one.key!) ?? one.zIndex })));
}

test('after any of many moves and trims no clip lies on another, and upper rows are seen in front of lower ones', () => {
  let elements = film;
  expect(faultsOf(elements)).toEqual([]);
  for (let number = 1; number <= MOVES; number += 1) {
    const clip = elements[Math.floor(random() * elements.length)]!;
    elements = random() < 0.7 ? moved(elements, clip) : trimmed(elements, clip);
    // Looking after each move makes the number in the error that of the first move that broke
    // something, and the fixed seed brings it back on the next run.
    const faults = faultsOf(elements);
    if (faults.length > 0) throw new Error(`Move ${number}: ${faults.join('; ')}`);
  }
  expect(elements.map(({ id }) => id)).toEqual(film.map(({ id }) => id));
});
