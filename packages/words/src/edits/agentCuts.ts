/** What agents are told of the cuts in a film. */
import { sourceTimeAt } from '@vantora/core/lanes/rateLane.ts';
import { missingOf, playedIn } from '@vantora/core/words/cutWords.ts';
import { openFilm, type FilmTexts, type OpenFilm } from '@vantora/core/words/openFilm.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import type { WordEdit } from '@vantora/studio-contracts/words/wordStretch.ts';
import { roundTime, SNAP_S } from '@vantora/studio-contracts/words/wordTime.ts';
import type { AgentStretch, ResolvedStretch } from './agentStretches.ts';
import type { SaidWord } from './matchStretch.ts';

export type Told = Pick<AgentStretch, 'src' | 'from' | 'to' | 'text'>;

/**
 * Copies just these four fields, so that the others of a resolved stretch are not told to the
 * agent.
 */
export const toldOf = ({ src, from, to, text }: Told): Told => ({ src, from, to, text });

const stillPlay =
  'Those words still play in the film, so nothing is cut there and nothing was put back. To bring back a cut pause, name it as pause.';

/** The whole of the cut that a stretch lies in, in seconds of the recording. */
function cutAround(
  { scenes }: OpenFilm,
  { src, take, from, to }: ResolvedStretch,
): { from: Seconds; to: Seconds } | null {
  // Asks for the whole recording, since the cut may reach further than the stretch that lies in
  // it.
  const everything = { src, from: 0, to: Infinity, ...(take !== undefined && { take }) };
  const missing = missingOf({ scenes }, everything).map(({ item, stretch }) => {
    // Goes from a place in the item to the second of the recording: how far into the item it lies,
    // through the item's speed, added to where its media begins.
    const second = (at: Seconds) => item.media + sourceTimeAt(item.speed, at - item.whole.from);
    return { from: second(stretch.from), to: second(stretch.to) };
  });
  let around: { from: Seconds; to: Seconds } | null = null;
  // Joins missing pieces that touch within `SNAP_S`, and moves on to the next piece while the
  // current one ends before the stretch. For a stretch 1-1.6, pieces 1-1.6, 1.6-2.6 and 5-6 give
  // 1-2.6: the last neither touches it nor is needed.
  for (const one of missing.toSorted((a, b) => a.from - b.from)) {
    if (around && one.from <= around.to + SNAP_S) around.to = Math.max(around.to, one.to);
    else if (!around || around.to <= from) around = { ...one };
  }
  // The piece that was kept may still lie wholly before or after the stretch.
  if (!around || around.from >= to || around.to <= from) return null;
  return { from: roundTime(around.from), to: roundTime(around.to) };
}

const isWithin = (stretch: ResolvedStretch, cut: { from: Seconds; to: Seconds }) =>
  cut.from <= stretch.from + SNAP_S && cut.to >= stretch.to - SNAP_S;

/** An agent puts back a cut as it was made, and says all of it. */
export function widenToCuts({
  texts,
  stretches,
  words,
}: {
  texts: FilmTexts;
  stretches: readonly ResolvedStretch[];
  words: ReadonlyMap<ProjectPath, readonly SaidWord[]>;
}): ResolvedStretch[] {
  const film = openFilm(texts);
  return stretches.map((stretch) => {
    // A stretch with a purpose, such as a pause, stays as it was named.
    const cut = stretch.purpose ? null : cutAround(film, stretch);
    if (!cut || !isWithin(stretch, cut)) return stretch;
    // A word belongs to the cut when its middle does, so an edge that is slightly off neither
    // loses a word nor takes in its neighbour. In a cut 1-2.6, words at 1-1.6 and 2-2.6 have their
    // middles at 1.3 and 2.3 and are inside; one at 3-3.6 is not.
    const middle = ({ start, end }: SaidWord) => (start + end) / 2;
    const inside = (words.get(stretch.src) ?? []).filter((word) => middle(word) > cut.from && middle(word) < cut.to);
    const [first, last] = [inside[0], inside.at(-1)];
    if (!first || !last) return stretch;
    return { ...stretch, from: first.start, to: last.end, text: inside.map(({ text }) => text).join(' ') };
  });
}

export interface EditSum {
  /** By how much the film became shorter. */
  seconds: Seconds;
  refused: (Told & { reason: string })[];
  /** What is cut already is no failure. */
  alreadyCut: (Told & { by: { from: Seconds; to: Seconds } })[];
}

/** `refusals`: by the place of their stretch. */
export function sumUpEdits({
  before,
  after,
  kind,
  stretches,
  refusals,
}: {
  before: FilmTexts;
  after: string;
  kind: WordEdit['kind'];
  stretches: readonly ResolvedStretch[];
  refusals: Record<number, string>;
}): EditSum {
  const film = openFilm(before);
  const now = after === before.html ? film : openFilm({ ...before, html: after });
  const missing = ({ scenes }: OpenFilm) => scenes[0]?.timeline.clock.total ?? 0;
  const sum: EditSum = { seconds: 0, refused: [], alreadyCut: [] };
  for (const [place, reason] of Object.entries(refusals)) {
    // The keys of `refusals` are places in `stretches`, so the caller must hand over the very list
    // that was edited.
    const stretch = stretches[Number(place)]!;
    // Also by another stretch of the same call.
    const by = kind === 'cut' ? cutAround(now, stretch) : null;
    if (by && isWithin(stretch, by)) sum.alreadyCut.push({ ...toldOf(stretch), by });
    else {
      // Judged by the film before the edit, since the question is whether there was anything to
      // put back.
      const why = kind === 'restore' ? whyNotBack(film, stretch, reason) : reason;
      sum.refused.push({ ...toldOf(stretch), reason: why });
    }
  }
  // Positive when the film became shorter, negative when something was put back.
  sum.seconds = roundTime(missing(now) - missing(film));
  return sum;
}

function whyNotBack(film: OpenFilm, stretch: ResolvedStretch, reason: string): string {
  if (stretch.purpose === 'pause') return reason;
  const isPlayed = film.scenes.some((scene) => playedIn(scene, stretch).length > 0);
  // Both are needed: a stretch that plays in one place and is missing in another keeps its own
  // reason, and so does one that plays nowhere.
  return isPlayed && missingOf(film, stretch).length === 0 ? stillPlay : reason;
}
