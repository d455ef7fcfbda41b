/*
 * Shows a small dot in the colour that belongs to a colour's title.
 */
import { posterColours } from './posterColours.data.ts';

/**
 * Keyed by title, such as "Red", because facet values hold titles.
 */
const swatches = new Map(Object.values(posterColours).map(({ swatch, title }) => [title, swatch]));

/** Stands beside the name of a colour. */
export function Swatch({ colour }: { colour: string }) {
  return (
    <span
      aria-hidden
      className="size-3 flex-none rounded-full shadow-[inset_0_0_0_1px_var(--line)]"
      style={{ backgroundColor: swatches.get(colour) }}
    />
  );
}
