/*
 * Puts the state of the graphics into short words and settles their titles and order. `inOrder`
 * sorts a copy and treats a missing start as infinitely late; two such graphics subtract to NaN,
 * which `|| 0` turns into a tie, so they keep their order.
 */
import type { GraphicsBuild, GraphicsView, PlacedGraphic } from '@vantora/studio-contracts/podcast/graphics.ts';
import { countOf } from '../../chat/model/fileEditWords.ts';

export const graphicsCount = (count: number): string => (count === 0 ? 'No graphics' : countOf(count, 'graphic'));

/** How far the graphics are, in a few words. */
export function graphicsLine(
  view: Pick<GraphicsView, 'items' | 'saved' | 'stage'> | undefined,
  now: { build?: GraphicsBuild | null | undefined; isSuggesting: boolean },
  isFootage: boolean,
): string {
  // Running work is told before anything about the list, and a cutout before porting.
  const { cutting, porting } = now.build ?? {};
  if (cutting) return `Cutting out ${cutting.name}, ${cutting.at} of ${cutting.of}`;
  if (porting) return `Porting ${porting}`;
  if (now.isSuggesting) return 'Suggesting graphics';
  if (!view?.saved) return 'None yet';
  // Graphics taken out don't count: three with one removed read as two.
  const count = view.items.filter(({ removed }) => !removed).length;
  if (view.stage === 'built') return `${graphicsCount(count)} over the ${isFootage ? 'cut' : 'episode'}`;
  return count === 0 ? 'No graphics to add' : `${graphicsCount(count)} to look over`;
}

export const needsPicture = ({ removed, source: { picture } }: PlacedGraphic): boolean =>
  !removed && picture !== undefined && picture.path === undefined;

/**
 * The first that is not null or undefined wins. With neither text nor label, the items a and b
 * give "a, b"; without items the kind is left.
 */
export const graphicTitle = ({ items, kind, label, text }: PlacedGraphic): string =>
  text ?? label ?? items?.join(', ') ?? kind;

/** As they come in the film; what has no place is last. */
export const inOrder = (items: readonly PlacedGraphic[]): PlacedGraphic[] =>
  items.toSorted((one, other) => (one.start ?? Infinity) - (other.start ?? Infinity) || 0);
