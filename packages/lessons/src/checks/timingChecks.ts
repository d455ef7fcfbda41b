/*
 * Judges when the elements of a film appear, move and go away, from the times worked out of its
 * scripts and clips. A check picks its elements by selector or by their words, gets times in film
 * seconds and compares them with what the parameters ask. canReadTimeline has to be asked before a
 * time is used: one tween that can't be placed may move any element, so the answer is then
 * unreadable and not a failure. stagger and onKicks leave that to startsOf, the other checks ask
 * it themselves.
 */
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { type Check, numberIn, secondsText, slack, textIn, unverified, type Verdict, verdict } from './check.ts';
import { plain } from './briefChecks.ts';
import { clipTiming, type Film, type FilmElement, findIn, isMadeByScript } from './film.ts';
import { canReadTimeline, startOf, type Tween, tweensReaching } from './timeline.ts';

// When things come and go, read from the script that moves them.

const unreadable = unverified(
  "Couldn't read when things move in your piece: a script works it out. Ask Zibbo to check the times.",
);
const longestLabel = 40;

/**
 * Picks what a person would recognise: the words of the element, else its id as `#title`, else its
 * tag name. Runs of white space become one space first, so the line breaks of the markup neither
 * show nor count towards the length.
 */
function labelOf(found: FilmElement | undefined): string {
  if (!found) return 'That element';
  const { element } = found;
  const text = element.textContent.replaceAll(/\s+/g, ' ').trim();
  if (text === '') return element.id === '' ? element.tagName : `#${element.id}`;
  return text.length > longestLabel ? `${text.slice(0, longestLabel).trimEnd()}…` : text;
}

/** The elements with their starts, or why nothing can be said of them. */
function startsOf(film: Film, selector: string, least: number, tooFew: (found: number) => string) {
  // This comes before the count, since no start can be relied on while a tween is unplaced.
  if (!canReadTimeline(film)) return unreadable;
  const found = findIn(film, selector);
  // Elements that a script makes can't be found in the markup, so too few of them proves nothing
  // in such a film. Only without such a script is it a failure.
  if (found.length < least) return isMadeByScript(film) ? unreadable : verdict(false, tooFew(found.length));
  return found.map((one) => ({ label: labelOf(one), start: startOf(film, one) }));
}

const neverMoves = (label: string) => `“${label}” never moves`;

/**
 * Passes when exactly `count` elements start one after another, evenly if a gap is asked. With
 * gapS 0.2, starts at 0.5, 0.7 and 0.92 have gaps of 0.2 and 0.22, both within the default
 * tolerance of 0.03.
 */
export const stagger: Check = ({ film }, parameters) => {
  const [count, gap, tolerance] = [
    numberIn(parameters, 'count'),
    numberIn(parameters, 'gapS'),
    numberIn(parameters, 'tolS', 0.03),
  ];
  const wrongCount = (found: number) => `Found ${found} of the ${count} items this lesson moves`;
  const found = startsOf(film, textIn(parameters, 'selector'), count, wrongCount);
  // startsOf answers either a list or a finished verdict, and being an array is what tells them
  // apart.
  if (!Array.isArray(found)) return found;
  // startsOf has turned away too few; this catches too many.
  if (found.length !== count) return verdict(false, wrongCount(found.length));
  const still = found.find(({ start }) => start === undefined);
  if (still) return verdict(false, neverMoves(still.label));
  // The `!` holds because an undefined start has returned just above.
  const starts = found.map(({ start }) => start!);
  const said = `Starts at ${starts.map(secondsText).join(', ')}`;
  // `at` counts from the second start, so `starts[at]` is the one before it. A single start gives
  // no gaps and passes both tests below.
  const gaps = starts.slice(1).map((start, at) => start - starts[at]!);
  // Tested before the gap, so that items that start together or in the wrong order fail even where
  // no gap is asked. Gaps up to 0.005 s count as together.
  if (gaps.some((one) => one <= 0.005)) return verdict(false, `${said}: each must start after the one before`);
  // Without a number for the gap, the order alone decides.
  if (Number.isNaN(gap)) return verdict(true, said);
  const holds = gaps.every((one) => Math.abs(one - gap) <= tolerance + slack);
  return verdict(holds, `${said} (asked ${secondsText(gap)} apart, give or take ${secondsText(tolerance)})`);
};

/**
 * Passes when each element starts close to a beat of an even grid. The list can't be empty with
 * the default `min` of 1, since startsOf turns that away.
 */
export const onKicks: Check = ({ film }, parameters) => {
  const [period, offset] = [numberIn(parameters, 'periodS'), numberIn(parameters, 'offsetS', 0)];
  const [tolerance, min] = [numberIn(parameters, 'tolS', 0.04), numberIn(parameters, 'min', 1)];
  const tooFew = (found: number) => `Found ${found} words; this lesson needs ${min}`;
  const found = startsOf(film, textIn(parameters, 'selector'), min, tooFew);
  if (!Array.isArray(found)) return found;
  const inMs = (seconds: Seconds) => `${Math.round(seconds * 1000)} ms`;
  // A string adds one complaint and an empty array adds none, so `wrong` holds just the words that
  // miss.
  const wrong = found.flatMap(({ label, start }) => {
    if (start === undefined) return neverMoves(label);
    // The nearest beat, before or after the start. With period 0.5 and offset 0.1, a start at 1.13
    // gives 1.03 / 0.5 = 2.06, rounded to 2, so the kick is at 1.1 and the start is 0.03 s away:
    // within the default 0.04.
    const kick = offset + period * Math.round((start - offset) / period);
    const away = Math.abs(start - kick);
    if (away <= tolerance + slack) return [];
    return `“${label}” starts at ${secondsText(start)}, ${inMs(away)} from the kick at ${secondsText(kick)}`;
  });
  if (wrong.length) return verdict(false, wrong.join('; '));
  return verdict(true, `All ${found.length} words start within ${inMs(tolerance)} of a kick`);
};

/**
 * Looks at the first match of the selector alone.
 */
export const startsAt: Check = ({ film }, parameters) => {
  if (!canReadTimeline(film)) return unreadable;
  const asked = numberIn(parameters, 's');
  const [found] = findIn(film, textIn(parameters, 'selector'));
  const clip = found && clipTiming(found).start;
  // What the script does goes before the clip's own start, which serves only an element that no
  // tween starts. `??` keeps a script start of 0, and `clip >= 0` turns away a negative start and
  // one that is not a number.
  const start = (found && startOf(film, found)) ?? (clip !== undefined && clip >= 0 ? clip : undefined);
  if (start === undefined) return verdict(false, found ? neverMoves(labelOf(found)) : 'That element never moves');
  const said = `“${labelOf(found)}” starts at ${secondsText(start)}.`;
  const holds = Math.abs(start - asked) <= numberIn(parameters, 'tolS', 0.1) + slack;
  return verdict(holds, holds ? said : `${said} The brief says ${secondsText(asked)}.`);
};

export const goneBy: Check = ({ film }, parameters): Verdict => {
  if (!canReadTimeline(film)) return unreadable;
  const asked = numberIn(parameters, 's');
  const [found] = findIn(film, textIn(parameters, 'selector'));
  const ends = found ? endsOf(film, found) : [];
  // A selector that matches nothing ends here too, with the general label.
  if (!ends.length)
    return verdict(false, `“${labelOf(found)}” never goes away. It should be gone by ${secondsText(asked)}.`);
  // The earliest end counts, be it a tween that hides the element or the end of its clip.
  const end = Math.min(...ends);
  if (end <= asked + 0.05) return verdict(true, `Gone at ${secondsText(end)}.`);
  return verdict(false, `It is gone at ${secondsText(end)}. The brief says by ${secondsText(asked)}.`);
};

/** What is hidden before it is shown for the last time is not gone then. */
function endsOf(film: Film, found: FilmElement): Seconds[] {
  const tweens = tweensReaching(film, found);
  // Without a tween that reveals, this is -Infinity and every hiding one counts. If it hides at 2,
  // is shown again at 3 and hides at 5 for 0.5 s, `shown` is 3, the first hiding is dropped and
  // the end is 5.5.
  const shown = Math.max(-Infinity, ...tweens.filter(({ reveals }) => reveals).map(({ start }) => start));
  const clip = clipTiming(found);
  return [
    ...tweens.filter(({ hides, start }) => hides && start >= shown).map(({ duration, start }) => start + duration),
    ...(clip.start >= 0 && clip.duration > 0 ? [clip.start + clip.duration] : []),
  ];
}

/** For films that an agent writes from nothing: a line is known by its words alone. */
export const seenAt: Check = ({ film }, parameters) => {
  const [text, asked] = [textIn(parameters, 'text'), numberIn(parameters, 's')];
  const lines = linesWith(film, text);
  // Words that a script writes are not in the markup, so their absence can be held against the
  // film only if no script makes elements.
  if (!canReadTimeline(film) || (!lines.length && isMadeByScript(film))) return unreadable;
  if (!lines.length) return verdict(false, `“${text}” is not in your film`);
  const away = (start: Seconds) => Math.abs(start - asked);
  // The same words may stand in several places; the one nearest to the asked time is judged. Asked
  // for 3, lines at 1 and 3.2 give 3.2, which the default tolerance of 0.5 accepts. The list isn't
  // empty here, hence the `!` below.
  const [start] = lines.map((line) => seenFrom(film, line)).toSorted((one, other) => away(one) - away(other));
  const holds = away(start!) <= numberIn(parameters, 'tolS', 0.5) + slack;
  const said = `“${text}” comes at ${secondsText(start!)}.`;
  return verdict(holds, holds ? said : `${said} The brief says ${secondsText(asked)}.`);
};

/** The innermost elements with these words. */
function linesWith(film: Film, text: string): FilmElement[] {
  // The `:has` part also leaves out what contains a script, style or title, whose text would
  // otherwise count as words of the film.
  const found = findIn(film, ':not(script, style, title, :has(script, style, title))').filter(({ element }) =>
    plain(element.textContent).includes(plain(text)),
  );
  // An element around a match has the same words and matches as well. Dropping each match that is
  // the parent of another leaves the innermost ones.
  const around = new Set(found.map(({ element }) => element.parentElement));
  return found.filter(({ element }) => !around.has(element));
}

/**
 * Scale is not among these: a tween that reveals by scale alone doesn't move the time at which a
 * line counts as seen.
 */
const veils = ['opacity', 'autoAlpha', 'alpha', 'visibility', 'display'];
const unveils = ({ animation: { fromProperties, properties }, reveals }: Tween) =>
  reveals && veils.some((name) => name in { ...fromProperties, ...properties });

/** What lies in others is seen once the last of them is. */
function seenFrom(film: Film, { element, in: page }: FilmElement): Seconds {
  // Nothing on a page is seen before the page begins, so the walk up to the root can only make
  // this later. On a page that begins at 4, a line that fades in at 5.2 inside a scene that fades
  // in at 4.5 is seen from 5.2.
  let start = page.begins;
  for (let around: HtmlElement | null = element; around; around = around.parentElement) {
    const found = { element: around, in: page };
    const unveiled = tweensReaching(film, found).filter(unveils);
    // The first unveiling of each element counts. Math.min of nothing is Infinity, which the
    // filter below drops, so an element without one doesn't hold the line back.
    const starts = [clipTiming(found).start, Math.min(...unveiled.map((tween) => tween.start))];
    start = Math.max(start, ...starts.filter(Number.isFinite));
  }
  return start;
}
