import { within } from '../../guide/easings.ts';

/** Degrees from the right, clockwise: where his tip points while he rests. */
export const REST = -90;
const MOST_SPEED = 1800;
const spring = { k: 120, c: 15, angleK: 160, angleC: 18 };

/** Zibbo in the scene: place, speed, angle and how far he is squashed, each with its own swing. Pixels, seconds, degrees. */
export interface ForgeBody {
  x: number;
  y: number;
  vx: number;
  vy: number;
  angle: number;
  turn: number;
  squash: number;
  bounce: number;
  size: number;
  /** Of light, from 0 to 1. */
  flash: number;
}

export interface Goal {
  x: number;
  y: number;
  size: number;
  angle?: number;
  /** He is there at once, and as he is told. */
  pinned?: boolean;
}

export const bodyAt = ({ size, x, y }: Goal): ForgeBody => ({
  x,
  y,
  vx: 0,
  vy: 0,
  angle: REST,
  turn: 0,
  squash: 0,
  bounce: 0,
  size,
  flash: 0,
});

const nearestTurn = (degrees: number) => ((((degrees + 180) % 360) + 360) % 360) - 180;

export function stepForgeBody(body: ForgeBody, seconds: number, goal: Goal): void {
  if (seconds <= 0) return;
  body.flash *= Math.exp(-7 * seconds);
  body.size += (goal.size - body.size) * (1 - Math.exp(-10 * seconds));
  if (goal.pinned) {
    [body.vx, body.vy] = [(goal.x - body.x) / seconds, (goal.y - body.y) / seconds];
    [body.x, body.y] = [goal.x, goal.y];
    if (goal.angle !== undefined) [body.angle, body.turn] = [goal.angle, 0];
  }
  // Springs are stiff: long frames are taken in short steps.
  const steps = Math.max(1, Math.ceil(240 * seconds));
  const step = seconds / steps;
  const stiff = 1 + 1.6 * within(Math.hypot(goal.x - body.x, goal.y - body.y) / 320);
  for (let done = 0; done < steps; done++) swing(body, step, goal, stiff);
  const speed = Math.hypot(body.vx, body.vy);
  if (speed > MOST_SPEED) {
    body.vx *= MOST_SPEED / speed;
    body.vy *= MOST_SPEED / speed;
  }
}

function swing(body: ForgeBody, step: number, goal: Goal, stiff: number) {
  if (!goal.pinned) {
    const drag = spring.c * Math.sqrt(stiff);
    body.vx += (spring.k * stiff * (goal.x - body.x) - drag * body.vx) * step;
    body.vy += (spring.k * stiff * (goal.y - body.y) - drag * body.vy) * step;
    body.x += body.vx * step;
    body.y += body.vy * step;
  }
  if (!goal.pinned || goal.angle === undefined) {
    const isFast = Math.hypot(body.vx, body.vy) > 140;
    const wanted = goal.angle ?? (isFast ? (Math.atan2(body.vy, body.vx) * 180) / Math.PI : REST);
    body.turn += (spring.angleK * nearestTurn(wanted - body.angle) - spring.angleC * body.turn) * step;
    body.angle += body.turn * step;
  }
  body.bounce += (-520 * body.squash - 16 * body.bounce) * step;
  body.squash += body.bounce * step;
}
