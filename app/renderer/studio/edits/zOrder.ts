import type { Handle } from '@vantora/studio-contracts/preview/handle.ts';
import type { Box } from '@vantora/studio-contracts/units.ts';

export type ZOrderAction = 'bring-forward' | 'send-backward' | 'bring-to-front' | 'send-to-back';

/** What stands beside each other in a page, in the page's order. */
interface Sibling {
  handle: Handle;
  zIndex: number;
  /** Positioned: what is not lies beneath all that is. */
  isLoose: boolean;
  /** Seen now, and overlapping the one that is moved. */
  isMet: boolean;
}

export const overlap = (one: Box, other: Box): boolean =>
  one.x < other.x + other.width &&
  other.x < one.x + one.width &&
  one.y < other.y + other.height &&
  other.y < one.y + one.height;

/**
 * Takes one past the next thing that it overlaps, or past all of them. `levels` has the new z-indexes: its own alone where the
 * others leave room for it; null: it has to go below zero. Null: there is nothing to pass.
 */
export function zOrderStep(
  family: readonly Sibling[],
  moved: Handle,
  action: ZOrderAction,
): { crossed: Handle; levels: Map<Handle, number> | null } | null {
  const level = ({ zIndex, isLoose }: Sibling) => (isLoose || zIndex !== 0 ? zIndex : -0.5);
  const order = family.toSorted((one, other) => level(one) - level(other));
  const place = order.findIndex(({ handle }) => handle === moved);
  const own = order[place];
  if (!own) return null;
  const [behind, before] = [order.slice(0, place), order.slice(place + 1)].map((side) =>
    side.filter(({ isMet }) => isMet),
  ) as [Sibling[], Sibling[]];
  const crossed = {
    'bring-forward': before[0],
    'bring-to-front': before.at(-1),
    'send-backward': behind.at(-1),
    'send-to-back': behind[0],
  }[action];
  if (!crossed) return null;

  const isForward = before.includes(crossed);
  const others = order.filter((one) => one !== own);
  const at = others.indexOf(crossed) + (isForward ? 1 : 0);
  const [below, above] = [others[at - 1], others[at]];
  if (!isForward && !crossed.isLoose) return { crossed: crossed.handle, levels: null };
  const isLater = (than: Sibling) => family.indexOf(own) > family.indexOf(than);
  const least = below ? below.zIndex + (isLater(below) || !below.isLoose ? 0 : 1) : 0;
  const most = above ? above.zIndex - (isLater(above) ? 1 : 0) : Infinity;
  const levels =
    least <= most
      ? new Map([[moved, isForward ? least : most]])
      : new Map(
          [...others.slice(0, at), own, ...others.slice(at)]
            .filter((one) => one.isLoose || one === own)
            .map(({ handle }, zIndex) => [handle, zIndex]),
        );
  return { crossed: crossed.handle, levels };
}
