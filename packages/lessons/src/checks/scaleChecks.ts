/*
 * Turns the tweens of an element into a list of scale moves in time order, then judges that list.
 * The last move may be set apart as the exit, so the checks on overshoot and ease can treat the
 * entrance by itself, while the check on span takes the whole list. Where a move can't be read
 * with certainty, the answer is unverified and not a fail.
 */
import { DEFAULT_TWEEN_EASE } from '@vantora/core/gsap/types.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { type Check, numberIn, plainNumber, secondsText, slack, textIn, unverified, verdict } from './check.ts';
import { easeShapeOf, parseEase } from './eases.ts';
import { type Film, findIn } from './film.ts';
import { tweensOf } from './timeline.ts';

// How things grow and shrink, read from the script that moves them.

interface ScaleMove {
  from: number;
  to: number;
  ease: string;
  duration: Seconds;
  start: Seconds;
  /**
   * Taken from the tween. It marks a last move as the exit even where the size hardly changes.
   */
  hides: boolean;
}

const mostMoves = 4;
const samples = 200;
const unreadable = unverified("Couldn't read how its size changes. Ask Zibbo to check the move and say what it does.");
const timesText = (scale: number) => `${plainNumber(scale)}×`;

/** Nothing where the script does not say it plainly. */
function scaleMoves(film: Film, selector: string): ScaleMove[] | undefined {
  // Elements are compared by identity, so a tween counts even if the script reaches the same
  // element by another selector.
  const wanted = new Set(findIn(film, selector).map(({ element }) => element));
  const tweens = tweensOf(film)
    .filter(({ elements }) => elements.some((element) => wanted.has(element)))
    .toSorted((one, other) => one.start - other.start);
  const moves: ScaleMove[] = [];
  // The scale reached so far, which the next move starts from. It begins at 1, the normal size.
  let current = 1;
  for (const { animation, duration, hides, start } of tweens) {
    const { ease = DEFAULT_TWEEN_EASE, fromProperties, keyframes, method, properties } = animation;
    const move = (from: number, to: number, part = { ease, duration, start }) => {
      moves.push({ ...part, from, to, hides });
      current = to;
    };
    // A value that is not a plain number, such as `+=0.5`, becomes NaN and makes the list
    // unreadable further down.
    const scale = properties.scale === undefined ? undefined : Number(properties.scale);
    // A `set` takes no time and only changes where the next move starts. A `from` runs back to the
    // current scale: with `scale: 0` at normal size it is a move from 0 to 1.
    if (scale !== undefined && method === 'set') current = scale;
    else if (scale !== undefined && method === 'from') move(scale, current);
    else if (scale !== undefined) move(Number(fromProperties?.scale ?? current), scale);
    // Percentages become times. Over 2s, frames at 60% and 100% end at 1.2s and 2s, which gives
    // moves of 1.2s and 0.8s, the second starting 1.2s in.
    let at = 0;
    for (const frame of keyframes?.keyframes ?? []) {
      if (frame.properties.scale === undefined) continue;
      const to = Number(frame.properties.scale);
      const until = (duration * frame.percentage) / 100;
      const own = frame.ease ?? keyframes?.easeEach ?? 'power1.inOut';
      // A frame at 0% has no time to move in, so it only sets the starting scale.
      if (until === 0) current = to;
      else move(current, to, { ease: own, duration: until - at, start: start + at });
      at = until;
    }
  }
  // One unreadable move spoils the list, because later ones start from where it ended. An empty
  // list is still known: it means that nothing scales.
  const isKnown = moves.every(({ duration, from, start, to }) => [from, to, duration, start].every(Number.isFinite));
  return isKnown && moves.length <= mostMoves ? moves : undefined;
}

/** The last move takes the thing away where it hides it, or leaves it much smaller. */
function partsOf(moves: ScaleMove[]): { body: ScaleMove[]; exit?: ScaleMove } {
  const last = moves.at(-1);
  // From 1 to 0.5 is an exit, as 0.5 is below 0.7, but from 1 to 0.9 is not. A single move stays
  // the entrance, even if it shrinks.
  const isExit = last !== undefined && moves.length > 1 && (last.hides || last.to < 0.7 * last.from);
  return isExit ? { body: moves.slice(0, -1), exit: last } : { body: moves };
}

function peakOf({ ease, from, to }: ScaleMove): number | undefined {
  const progress = parseEase(ease);
  if (!progress) return undefined;
  // The ends alone would miss the peak of an ease like `back.out`, which takes a move from 0 to 1
  // up to about 1.1 on its way, so the whole curve is sampled.
  return Math.max(...Array.from({ length: samples + 1 }, (_, at) => from + (to - from) * progress(at / samples)));
}

export const overshoot: Check = ({ film }, parameters) => {
  const { body } = partsOf(scaleMoves(film, textIn(parameters, 'selector')) ?? []);
  const peaks = body.map(peakOf);
  if (!body.length || peaks.includes(undefined)) return unreadable;
  const [peak, settled] = [Math.max(...(peaks as number[])), body.at(-1)!.to];
  const [min, max] = [numberIn(parameters, 'min'), numberIn(parameters, 'max')];
  const grows = `The logo grows to ${timesText(peak)} its normal size.`;
  if (peak < min - slack || peak > max + slack)
    return verdict(false, `${grows} A gentle overshoot is ${timesText(min)} to ${timesText(max)}.`);
  // Moves of 0 to 1.1 and then 1.1 to 1 peak at 1.1 and settle at 1, which passes. A single soft
  // move to 1.1 peaks where it ends, and fails here. The tiny margin takes up rounding.
  if (peak <= settled + 1e-6)
    return verdict(
      false,
      `${grows} It stops there and never settles back. An overshoot goes past its size, then returns.`,
    );
  return verdict(true, grows);
};

export const easeShape: Check = ({ film }, parameters) => {
  const { body, exit } = partsOf(scaleMoves(film, textIn(parameters, 'selector')) ?? []);
  const which = parameters.move === 'exit' ? 'exit' : 'entrance';
  const move = which === 'exit' ? exit : body[0];
  // Only the name of the ease matters here, so `expo.out` can be told although its curve can't be
  // sampled. A lesson that asks for an exit where there is none gets unreadable too.
  const said = move && easeShapeOf(move.ease);
  if (!said) return unreadable;
  const [shape, longest] = [textIn(parameters, 'shape'), numberIn(parameters, 'maxS', Infinity)];
  if (said !== shape) return verdict(false, `The ${which} ${said}, not ${shape}.`);
  if (move.duration > longest + slack)
    return verdict(
      false,
      `The ${which} takes ${secondsText(move.duration)}. This brief asked for ${secondsText(longest)} or less.`,
    );
  return verdict(true, `The ${which} ${said}.`);
};

export const scaleSpan: Check = ({ film }, parameters) => {
  const selector = textIn(parameters, 'selector');
  const moves = scaleMoves(film, selector);
  if (!moves) return unreadable;
  const [first, last] = [moves[0], moves.at(-1)];
  if (!first || !last) return verdict(false, `There is no scale move on ${selector}.`);
  const [from, to, starts, ends] = ['from', 'to', 'startS', 'endS'].map((name) => numberIn(parameters, name));
  const tolerance = numberIn(parameters, 'tolS', 0.1) + slack;
  const [begins, stops] = [first.start, last.start + last.duration];
  const span = `${secondsText(begins)} to ${secondsText(stops)}`;
  // For 0s to 5s with a `tolS` of 0.1, the moves must begin by about 0.1s and stop no sooner than
  // about 4.9s. Running longer is fine.
  if (begins > starts! + tolerance || stops < ends! - tolerance)
    return verdict(
      false,
      `${selector} runs ${span}; this brief wants it to cover ${secondsText(starts!)} to ${secondsText(ends!)}.`,
    );
  if (first.from < from! - slack)
    return verdict(
      false,
      `${selector} starts at ${timesText(first.from)}; this brief wants ${timesText(from!)} or more.`,
    );
  if (last.to > to! + slack)
    return verdict(false, `${selector} ends at ${timesText(last.to)}; this brief wants ${timesText(to!)} or less.`);
  return verdict(true, `${selector} scales ${timesText(first.from)} to ${timesText(last.to)} over ${span}.`);
};
