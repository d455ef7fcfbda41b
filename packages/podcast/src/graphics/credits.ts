/*
 * Finds whom to credit for the Moments that graphics borrow, with a post's author going before a
 * film. The Moments are fetched once for all graphics and looked up by id.
 */
import type { Moment } from '@vantora/studio-contracts/bridge/areas/moments.ts';
import type { Graphic } from '@vantora/studio-contracts/podcast/graphics.ts';
import { momentOf } from './checkGraphics.ts';

/** Whose work a Moment is, as it is credited. */
export const creditOf = ({ film, x }: Moment): string | undefined =>
  x ? (x.name ? `${x.name} (@${x.handle})` : `@${x.handle}`) : film;

/** By graphic. Empty where the Moments cannot be had. */
export async function creditsFor(
  items: readonly Graphic[],
  moments: () => Promise<Moment[]>,
): Promise<Map<string, string>> {
  const borrowed = items.flatMap((graphic) => {
    const moment = momentOf(graphic);
    return moment === undefined ? [] : [{ id: graphic.id, moment }];
  });
  // Nothing is fetched when no graphic borrows.
  if (!borrowed.length) return new Map();
  const known = new Map((await moments().catch(() => [])).map((moment) => [moment.id, creditOf(moment)]));
  return new Map(
    borrowed.flatMap(({ id, moment }) => {
      const credit = known.get(moment);
      // An unknown Moment and one without a credit look the same here, and both leave the graphic
      // out.
      return credit === undefined ? [] : [[id, credit]];
    }),
  );
}
