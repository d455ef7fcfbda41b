/*
 * Draws an arrow over the picture from points given in film pixels. The points are scaled to the
 * screen first and the head is measured after that, so it keeps its size at any zoom.
 */
import type { Arrow } from './stagePrompt.ts';

/** Screen pixels. */
const HEAD = 11;

/** Where a thing should go. */
export function ArrowGlyph({ arrow, scale }: { arrow: Arrow; scale: number }) {
  const [from, to] = [arrow.from, arrow.to].map(([x, y]) => [x * scale, y * scale] as const) as [Point, Point];
  const angle = Math.atan2(to[1] - from[1], to[0] - from[0]);
  // One end of the head, HEAD pixels back from the tip and turned to one side. With the tip at
  // (100, 50) and the arrow pointing right, 0.5 gives about (90.3, 44.7) and -0.5 gives (90.3,
  // 55.3).
  const side = (turn: number) => `${to[0] - HEAD * Math.cos(angle + turn)},${to[1] - HEAD * Math.sin(angle + turn)}`;
  const lines = (
    <>
      <line x1={from[0]} y1={from[1]} x2={to[0]} y2={to[1]} strokeDasharray="5 4" />
      <polyline points={`${side(0.5)} ${to.join()} ${side(-0.5)}`} />
    </>
  );
  // The same lines are drawn twice, the wide dark ones first, so that they show as an edge around
  // the coloured ones.
  return (
    <svg
      aria-hidden
      data-stage-arrow
      className="pointer-events-none absolute inset-0 size-full overflow-visible fill-none [stroke-linecap:round] [stroke-linejoin:round]"
    >
      <g className="stroke-black/25 stroke-[4.5]">{lines}</g>
      <g className="stroke-accent stroke-[2.25]">{lines}</g>
      <circle cx={from[0]} cy={from[1]} r={4} className="fill-accent" />
    </svg>
  );
}

type Point = readonly [number, number];
