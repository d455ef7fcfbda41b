import { between, easeInOut, within } from '../../guide/easings.ts';

export interface Box {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** Where a piece lies at an instant, from the box's upper left corner; `z` orders the pieces. */
export interface Place {
  x: number;
  y: number;
  scale: number;
  blur: number;
  opacity: number;
  z: number;
}

const GOLDEN_ANGLE = Math.PI * (3 - Math.sqrt(5));

/** A point of a turning sphere that fills a box: pieces are spread evenly, whatever their number. */
function onSphere(index: number, count: number, spin: number, { height, width }: Pick<Box, 'height' | 'width'>) {
  const up = 1 - (2 * (index + 0.5)) / count;
  const around = Math.sqrt(1 - up ** 2);
  const angle = GOLDEN_ANGLE * index + spin;
  const depth = Math.cos(angle) * around;
  return {
    x: width / 2 + Math.sin(angle) * around * Math.min(width * 0.42, 560),
    y: height / 2 - up * Math.min(height * 0.4, 330),
    /** 0 behind, 1 before. */
    nearness: (depth + 1) / 2,
    z: depth * 200,
  };
}

/** How far two boxes lie apart; 0 when they touch. */
function gap(one: Box, other: Box): number {
  const aside = Math.max(other.left - (one.left + one.width), one.left - (other.left + other.width), 0);
  const above = Math.max(other.top - (one.top + one.height), one.top - (other.top + other.height), 0);
  return Math.hypot(aside, above);
}

const CLEARANCE = 28;
const NEAR_BLUR = 3;

interface IdlePiece {
  index: number;
  count: number;
  size: { width: number; height: number };
  spin: number;
  /** Seconds since the pieces came. */
  clock: number;
  still: boolean;
}

/** A piece that drifts by itself, and fades where it would lie under words. */
export function idlePlace(
  { clock, count, index, size, spin, still }: IdlePiece,
  box: Box,
  clear: readonly Box[],
): Place {
  const { nearness, x, y, z } = onSphere(index, count, spin, box);
  const scale = 0.78 * between(0.62, 1.12, nearness);
  const [width, height] = [size.width * scale, size.height * scale];
  const own = { left: box.left + x - width / 2, top: box.top + y - height / 2, width, height };
  const overlap = Math.max(0, ...clear.map((other) => within(1 - gap(own, other) / CLEARANCE)));
  const near = still || nearness <= 0.88 ? 0 : ((nearness - 0.88) / 0.12) * 0.6 * NEAR_BLUR;
  const shown = still ? 1 : within((clock - 0.05 * index) / 0.5);
  return { x, y, scale, blur: near * (1 - overlap), opacity: shown * (1 - easeInOut(overlap)), z: Math.round(z) };
}

export function put(piece: HTMLElement, { blur, opacity, scale, x, y, z }: Place): void {
  const { style } = piece;
  style.transform = `translate(${x.toFixed(1)}px, ${y.toFixed(1)}px) translate(-50%, -50%) scale(${scale.toFixed(3)})`;
  style.opacity = opacity.toFixed(3);
  style.filter = blur > 0.05 ? `blur(${blur.toFixed(2)}px)` : '';
  style.zIndex = String(z);
}
