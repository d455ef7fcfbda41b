import type { Points } from '@vantora/studio-contracts/stage/stageMark.ts';
import type { Point } from '@vantora/studio-contracts/units.ts';

interface Angles {
  /** How he would hold the pen best, how he usually does, and how he holds it now. Degrees from the right, clockwise. */
  want: number;
  base: number;
  from: number;
}

/** Pixels. More room than this is no better. */
const MOST = 90;
const COMFORT = 44;
/** What lies this near to the tip is under it in any case. */
const AT_TIP = 10;
/** He stays as he wants to unless another way is better by this much. */
const KEEPS = 30;

/** How Zibbo leans the pen so that he does not stand on the drawing. `reach`: pixels from the tip to his middle. */
export function guideAngle(tip: Point, stroke: Points, { base, from, want }: Angles, reach: number): number {
  if (stroke.length < 3) return want;
  const line = stroke.filter(([x, y]) => Math.hypot(x - tip.x, y - tip.y) >= AT_TIP);
  const middle = (side: 0 | 1) => stroke.reduce((sum, point) => sum + point[side], 0) / stroke.length;
  const [middleX, middleY] = [middle(0), middle(1)];
  const bodyAt = (angle: number) => {
    const turn = (angle * Math.PI) / 180;
    return { x: tip.x - reach * Math.cos(turn), y: tip.y - reach * Math.sin(turn) };
  };
  const known = new Map<number, number>();
  function clearance(angle: number): number {
    const degree = ((Math.round(angle) % 360) + 360) % 360;
    const before = known.get(degree);
    if (before !== undefined) return before;
    const body = bodyAt(degree);
    const room = line.reduce((least, [x, y]) => Math.min(least, Math.hypot(x - body.x, y - body.y)), MOST);
    known.set(degree, room);
    return room;
  }
  const atFirst = Math.min(COMFORT, clearance(from));
  const start = Math.round(from / 10) * 10;

  function score(angle: number): number {
    const way = halfTurn(angle - start);
    let narrowest = MOST;
    for (let step = 0; step <= Math.abs(way); step += 10)
      narrowest = Math.min(narrowest, clearance(start + Math.sign(way) * step));
    const body = bodyAt(angle);
    return (
      2 * clearance(angle) -
      6 * Math.max(0, COMFORT - clearance(angle)) +
      0.4 * Math.min(200, Math.hypot(body.x - middleX, body.y - middleY)) -
      6 * Math.max(0, atFirst - narrowest) -
      0.12 * Math.abs(halfTurn(angle - want)) -
      0.06 * Math.abs(halfTurn(angle - base))
    );
  }
  let best = { angle: want, score: -Infinity };
  for (let angle = 0; angle < 360; angle += 20) {
    const own = score(angle);
    if (own > best.score) best = { angle, score: own };
  }
  return score(want) >= best.score - KEEPS ? want : best.angle;
}

/** The short way round. */
export const halfTurn = (degrees: number): number => ((((degrees + 180) % 360) + 360) % 360) - 180;
