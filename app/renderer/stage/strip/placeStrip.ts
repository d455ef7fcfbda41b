import type { Box } from '@vantora/studio-contracts/units.ts';

/** Screen pixels, from the film's corner. */
export interface StripPlace {
  left: number;
  top: number;
  above: boolean;
}

export const STRIP_HEIGHT = 32;
/** To the edges of the picture. */
export const MARGIN = 8;
/** To the chosen thing, and to what else lies there. */
const GAP = 10;

const overlap = (one: Box, other: Box) =>
  one.x < other.x + other.width &&
  other.x < one.x + one.width &&
  one.y < other.y + other.height &&
  other.y < one.y + one.height;

/**
 * Above the chosen thing if there is room, else below it, and past what lies in the way; beside that where both ways are
 * full. `pick` is the thing, `room` what is in sight of the picture. Null: it would lie on the thing wherever it stood.
 */
export function placeStrip(
  { pick, obstacles }: { pick: Box; obstacles: readonly Box[] },
  room: Box,
  width: number,
): StripPlace | null {
  const within = (value: number, length: number, least: number, most: number) =>
    Math.max(least + MARGIN, Math.min(value, least + most - length - MARGIN));
  const acrossAt = (left: number) => within(left, width, room.x, room.width);
  const downAt = (top: number) => within(top, STRIP_HEIGHT, room.y, room.height);
  const beside = ({ y, height }: Box, above: boolean) => downAt(above ? y - GAP - STRIP_HEIGHT : y + height + GAP);
  const boxAt = ({ left, top }: StripPlace): Box => ({ x: left, y: top, width, height: STRIP_HEIGHT });
  const begins = acrossAt(pick.x);

  function placesOn(above: boolean): StripPlace[] {
    const walked = [{ left: begins, top: beside(pick, above), above }];
    const sideways: StripPlace[] = [];
    for (let steps = 0; steps <= obstacles.length; steps += 1) {
      const last = walked.at(-1)!;
      const inTheWay = obstacles.find((obstacle) => overlap(boxAt(last), obstacle));
      if (!inTheWay) break;
      for (const left of [inTheWay.x - GAP - width, inTheWay.x + inTheWay.width + GAP])
        sideways.push({ left: acrossAt(left), top: last.top, above });
      const top = beside(inTheWay, above);
      if (walked.some((place) => place.top === top)) break;
      walked.push({ left: begins, top, above });
    }
    return [...walked, ...sideways];
  }

  const isFree = (kept: readonly Box[]) => (place: StripPlace) => !kept.some((box) => overlap(boxAt(place), box));
  const prefersAbove = pick.y - GAP - STRIP_HEIGHT >= room.y + MARGIN;
  const [preferred, other] = [placesOn(prefersAbove), placesOn(!prefersAbove)];
  return (
    preferred.find(isFree([pick, ...obstacles])) ??
    other.find(isFree([pick, ...obstacles])) ??
    (isFree([pick])(preferred[0]!) ? preferred[0]! : null)
  );
}
