import type { Point } from '@vantora/studio-contracts/units.ts';
import { between, easeInOut, easeOut, within } from './easings.ts';
import { forFrames } from './frames.ts';
import { REST_ANGLE, type Guide } from './guideHand.ts';

interface Pose {
  point: Point;
  angle: number;
}

/** An arc rises by this share of the way, up to so many pixels. */
const ARC = { share: 0.14, most: 60 };
const STRETCH = 0.22;
/** Milliseconds, however near or far. */
const LASTS = { least: 160, most: 460, perPixel: 0.55 };

/** On the way he looks where he goes; he turns to it as he leaves, and back before he lands. */
export function flightPose(from: Pose, to: Pose, progress: number): Pose & { stretch: number } {
  const whole = within(progress);
  const way = easeInOut(whole);
  const delta = { x: to.point.x - from.point.x, y: to.point.y - from.point.y };
  const length = Math.hypot(delta.x, delta.y);
  const normal = length === 0 ? { x: 0, y: 0 } : { x: delta.y / length, y: -delta.x / length };
  const rise = Math.min(ARC.most, length * ARC.share);
  const [up, slope] = [rise * Math.sin(Math.PI * way), rise * Math.PI * Math.cos(Math.PI * way)];
  const heading = (Math.atan2(delta.y + normal.y * slope, delta.x + normal.x * slope) * 180) / Math.PI;
  const leaving = turned(from.angle, heading, easeOut(within(whole / 0.3)));
  return {
    point: { x: from.point.x + delta.x * way + normal.x * up, y: from.point.y + delta.y * way + normal.y * up },
    angle: turned(leaving, to.angle, easeOut(within((whole - 0.5) / 0.5))),
    stretch: 1 + STRETCH * Math.sin(Math.PI * whole),
  };
}

/** Follows a target that moves meanwhile. Answers whether he is there. */
export async function flyGuide(guide: Guide, target: () => Point, signal: AbortSignal): Promise<boolean> {
  const from = { point: guide.at(), angle: guide.angle() };
  const first = target();
  const distance = Math.hypot(first.x - from.point.x, first.y - from.point.y);
  const lasts = distance < 2 ? 0 : within(distance * LASTS.perPixel, LASTS.least, LASTS.most);
  await forFrames(lasts, signal, (progress) => {
    const { point, ...pose } = flightPose(from, { point: target(), angle: REST_ANGLE }, progress);
    guide.steer(point, pose);
  });
  return !signal.aborted && guide.holds();
}

/** Degrees, the short way round. */
function turned(from: number, to: number, progress: number): number {
  const way = ((((to - from) % 360) + 540) % 360) - 180;
  return between(from, from + way, progress);
}
