/**
 * A film whose words are cut has two clocks. On the whole one, cuts are stretches that are hidden and nothing ever moves;
 * on the film's own, each of them is a single moment. Cutting and putting back only hide and show stretches of the whole
 * clock, so their order never matters, and a film without hidden time is the one that it was before the first cut.
 */
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { SAME_MOMENT } from '@vantora/studio-contracts/words/wordTime.ts';

/** Seconds of the whole clock. */
export interface Stretch {
  from: Seconds;
  to: Seconds;
}

/** A stretch that the film leaves out, and the moment of the film that is left of it. */
export interface Cut extends Stretch {
  at: Seconds;
}

/** Where a moment of the whole clock is in the film, and the cut that it lies in. */
export interface FilmMoment {
  at: Seconds;
  cut?: Cut;
}

/** Sums of written times, without the dust that adding leaves. */
export const tidy = (seconds: Seconds): Seconds => Math.round(seconds * 1e6) / 1e6 + 0;

/** Sorted, and as few as there can be. */
export function joinStretches(stretches: readonly Stretch[]): Stretch[] {
  const joined: Stretch[] = [];
  for (const { from, to } of stretches.toSorted((a, b) => a.from - b.from)) {
    const last = joined.at(-1);
    if (last && from <= last.to + SAME_MOMENT) last.to = Math.max(last.to, to);
    else if (to > from) joined.push({ from, to });
  }
  return joined;
}

export function withoutStretches(stretches: readonly Stretch[], taken: readonly Stretch[]): Stretch[] {
  return taken.reduce<Stretch[]>(
    (left, { from, to }) =>
      left.flatMap((one) => {
        if (to <= one.from || from >= one.to) return [one];
        return [
          { from: one.from, to: Math.min(one.to, from) },
          { from: Math.max(one.from, to), to: one.to },
        ].filter((part) => part.to - part.from > SAME_MOMENT);
      }),
    [...stretches],
  );
}

export type Clock = ReturnType<typeof createClock>;

/** `hidden` is sorted and joined. */
export function createClock(hidden: readonly Stretch[]) {
  let before = 0;
  const cuts = hidden.map(({ from, to }) => {
    const cut = { from, to, at: from - before, before };
    before += to - from;
    return cut;
  });
  const total = before;
  /** How many cuts `isPassed`; it never holds again behind the first for which it does not. */
  function count(isPassed: (cut: (typeof cuts)[number]) => boolean): number {
    let [low, high] = [0, cuts.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (isPassed(cuts[middle]!)) low = middle + 1;
      else high = middle;
    }
    return low;
  }
  const hiddenBefore = (number: number) => cuts[number]?.before ?? total;

  return {
    total,
    cuts,
    /** What begins at a cut begins behind it. */
    wholeStart: (at: Seconds): Seconds => at + hiddenBefore(count((cut) => cut.at <= at + SAME_MOMENT)),
    /** What ends at a cut ends before it. */
    wholeEnd: (at: Seconds): Seconds => at + hiddenBefore(count((cut) => cut.at < at - SAME_MOMENT)),
    filmStart(whole: Seconds): FilmMoment {
      const number = count((cut) => cut.to <= whole + SAME_MOMENT);
      const cut = cuts[number];
      if (cut && whole >= cut.from - SAME_MOMENT) return { at: cut.at, cut };
      return { at: whole - hiddenBefore(number) };
    },
    filmEnd(whole: Seconds): FilmMoment {
      const number = count((cut) => cut.to < whole - SAME_MOMENT);
      const cut = cuts[number];
      if (cut && whole > cut.from + SAME_MOMENT) return { at: cut.at, cut };
      return { at: whole - hiddenBefore(number) };
    },
  };
}
