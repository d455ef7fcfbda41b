import type { Points } from '@vantora/studio-contracts/stage/stageMark.ts';
import type { Box, Point, Size } from '@vantora/studio-contracts/units.ts';

interface Surroundings {
  /** Where the box may stand, whole. */
  room: Box;
  /** What it should not hide. */
  content: readonly Box[];
  /** What it must not hide. */
  keepOff: readonly Box[];
  previous?: Point | undefined;
}

/** Pixels. */
const STEP = 12;
const CLEAR = 16;
const NEVER = 10_000;
const STICKINESS = 0.1;
/** A place that is hardly better is not worth a jump. */
const TOLERANCE = 6;

const overlap = (one: Box, other: Box) =>
  Math.max(0, Math.min(one.x + one.width, other.x + other.width) - Math.max(one.x, other.x)) *
  Math.max(0, Math.min(one.y + one.height, other.y + other.height) - Math.max(one.y, other.y));

const distance = ({ x, y }: Point, box: Box) =>
  Math.hypot(Math.max(box.x - x, 0, x - box.x - box.width), Math.max(box.y - y, 0, y - box.y - box.height));

/** The corner of a box near a spot that hides as little as can be; none where it has no room. */
export function placeNearSpot(spot: Point, size: Size, { content, keepOff, previous, room }: Surroundings) {
  const [right, bottom] = [room.x + room.width - size.width, room.y + room.height - size.height];
  const weights = content.map((one) => (distance(spot, one) === 0 ? 4 : 1));
  const score = (corner: Point) => {
    const box = { ...corner, ...size };
    const hidden = content.reduce((sum, one, place) => sum + overlap(box, one) * weights[place]!, 0);
    const away = distance(spot, box);
    return (
      hidden / 100 + (away < CLEAR ? NEVER : 0) + (keepOff.some((one) => overlap(box, one)) ? NEVER : 0) + away / 4
    );
  };
  let best: { corner: Point; score: number } | undefined;
  for (let y = room.y; y <= bottom; y += STEP) {
    for (let x = room.x; x <= right; x += STEP) {
      const moved = previous ? Math.hypot(x - previous.x, y - previous.y) * STICKINESS : 0;
      const own = score({ x, y }) + moved;
      if (!best || own < best.score) best = { corner: { x, y }, score: own };
    }
  }
  const isInRoom =
    previous && previous.x >= room.x && previous.x <= right && previous.y >= room.y && previous.y <= bottom;
  return best && isInRoom && score(previous) <= best.score + TOLERANCE ? previous : best?.corner;
}

export const middleOf = ({ height, width, x, y }: Box): Points[number] => [x + width / 2, y + height / 2];

/** The middle of a thing, or the nearest place to it that is in sight. What has no size, as a sound, has no place of its own. */
export function pointOnThing(thing: Box, sight: Box | undefined): Points[number] {
  if (!sight) return middleOf(thing);
  if (thing.width === 0 || thing.height === 0) return middleOf(sight);
  const [x, y] = middleOf(thing);
  const within = (value: number, from: number, length: number) => Math.min(Math.max(value, from), from + length);
  return [within(x, sight.x, sight.width), within(y, sight.y, sight.height)];
}
