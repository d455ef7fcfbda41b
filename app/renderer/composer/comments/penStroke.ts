import type { Points } from '@vantora/studio-contracts/stage/stageMark.ts';

/** What the pen can be dipped into. On the picture and on its stills, so no part of the page's look. */
export const inks = { green: '#3ce6ac', red: '#ff6a5c', yellow: '#ffd350', blue: '#66b8ff', white: '#fffdf8' };
/** Screen pixels. */
export const tips = { thin: 1.75, medium: 3, thick: 6 };

export type Ink = keyof typeof inks;
export type Tip = keyof typeof tips;

export interface PenStroke {
  /** Pixels of the film. */
  points: Points;
  /** Of the line at each point, as a share of its tip. A line of the comments' log has none. */
  widths?: readonly number[];
  ink?: Ink;
  tip?: Tip;
  /** It is drawn around something. */
  loop?: boolean;
}

/** More steps than these nobody sees. */
const STEPS = 8;

/** A line that grows thinner and thicker, as pieces of one width each: as `d` of a path, and that width for a tip of 1. */
export function inkPieces({ points, widths = [] }: PenStroke): { d: string; width: number }[] {
  const widthAt = (place: number) => Math.round((widths[place] ?? 1) * STEPS) / STEPS;
  const pieces: { d: string; width: number }[] = [];
  let from = 0;
  for (let to = 1; to <= points.length; to += 1) {
    if (to < points.length && widthAt(to) === widthAt(from)) continue;
    // Each begins where the one before has ended.
    const piece = points.slice(Math.max(0, from - 1), to).map(([x, y]) => `${x.toFixed(1)} ${y.toFixed(1)}`);
    pieces.push({ d: piece.length === 1 ? `M${piece[0]}h0.01` : `M${piece.join('L')}`, width: widthAt(from) });
    from = to;
  }
  return pieces;
}
