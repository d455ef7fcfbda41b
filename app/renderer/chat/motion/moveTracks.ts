/*
 * Builds the timed keys for previewing a move, according to whether the subject enters, leaves or
 * is stressed. Each move is described by its state away from rest, and the trigger decides in
 * which direction that distance is travelled. `split` with words takes its tracks from
 * `textSwapTracks` instead, whatever the trigger.
 */
import type { MotionCard } from '@vantora/studio-contracts/runs/motionCard.ts';
import { textSwapTracks, type Key, type Property, type Tracks } from './tracks.ts';

export type Move = MotionCard['options'][number]['id'];

/** Seconds after which a preview begins again. */
export const LOOP = 2.8;
export const AT_REST: Record<Property, number> = { x: 0, y: 0, o: 1, s: 1, blur: 0, shown: 1 };

/** Where each move begins; it ends at rest. */
const beginnings: Record<Move, Partial<Record<Property, number>>> = {
  rise: { y: 0.25, o: 0 },
  fade: { o: 0 },
  slide: { x: -0.6, o: 0 },
  drop: { y: -0.6, o: 0 },
  pop: { s: 0.4, o: 0 },
  zoom: { s: 2.2, o: 0 },
  wipe: { shown: 0 },
  blur: { blur: 5, o: 0 },
  type: { shown: 0 },
  split: { x: 0.12, o: 0 },
};

/** `words`: of the text's first line; none for a picture. */
export function moveTracks(move: Move, trigger: MotionCard['trigger'], words: readonly string[]): Tracks {
  if (move === 'split' && words.length > 0) return textSwapTracks(words.length, words.length);
  const ease = move === 'pop' || move === 'drop' ? 'overshoot' : move === 'fade' ? 'linear' : 'power4.out';
  // Spaces count, so "First boat" has 10; a picture is revealed in 12 steps.
  const letters = words.join(' ').length || 12;

  function keysOf(property: Property, away: number): Key[] {
    const rest = AT_REST[property];
    if (move === 'type') {
      const shown = (step: number) => (trigger === 'exit' ? 1 - step / letters : step / letters);
      // Two keys per time make a staircase. With 10 letters, the share jumps from 0 to 0.1 at 0.4
      // seconds, holds, then jumps to 0.2 at 0.5.
      return Array.from({ length: letters * 2 }, (_, half) => [
        0.4 + Math.floor(half / 2) / letters,
        shown(Math.ceil(half / 2)),
      ]);
    }
    // Overshoot would carry opacity past 1, so it gets a plain curve.
    const back: Key = [1.3, rest, property === 'o' && ease === 'overshoot' ? 'power4.out' : ease];
    const start: Key = [0.4, trigger === 'exit' || trigger === 'emphasis' ? rest : away];
    if (trigger === 'exit') return [start, [1.1, away, 'power4.in']];
    return trigger === 'emphasis' ? [start, [0.6, rest + (away - rest) * 0.3, 'power4.out'], back] : [start, back];
  }
  const all = Object.entries(beginnings[move]).map(
    ([property, away]) => [property, keysOf(property as Property, away)] as const,
  );
  // A second line comes in behind the first.
  const follows: Key[] = [
    [0.8, 0],
    [1.4, 1],
  ];
  return {
    all: Object.fromEntries(all),
    ...(trigger !== 'exit' && trigger !== 'emphasis' && { detail: { o: follows } }),
  };
}
