import type { Seconds } from '@vantora/studio-contracts/units.ts';

export interface ConfettiForm {
  /** How many. */
  pieces: number;
  /** They begin within these seconds. */
  spread: Seconds;
  /** The shortest and the longest way down. */
  fall: [Seconds, Seconds];
  /** Factor. */
  size: number;
  /** Pixels above and below what is drawn, where they begin and end. */
  margin: number;
}

export interface ConfettiPiece {
  /** Pixels. */
  x: number;
  w: number;
  h: number;
  sway: number;
  delay: Seconds;
  fall: Seconds;
  swayHz: number;
  /** Radians, and radians a second. */
  phase: number;
  spin: number;
  colour: string;
}

const between = (least: number, most: number) => least + (most - least) * Math.random();

export function confettiPieces(
  width: number,
  { fall, pieces, size, spread }: ConfettiForm,
  colours: readonly string[],
): ConfettiPiece[] {
  return Array.from({ length: pieces }, (_piece, place) => ({
    x: between(0, width),
    delay: between(0, spread),
    fall: between(...fall),
    sway: between(14, 44),
    swayHz: between(1.2, 2.8),
    phase: between(0, 2 * Math.PI),
    spin: between(-6, 6),
    w: between(6, 12) * size,
    h: between(9, 17) * size,
    colour: colours[place % colours.length]!,
  }));
}
