/*
 * Looks up the first match of each selector in the film, then asks for the places of all those
 * found in one request. It does so at the start, after each seek or change, and when the selectors
 * change; each finished round replaces the whole record.
 */
import type { Box } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { useFilm } from '../studio/FilmContext.ts';

/** Where things of the film are seen now, by selector, in its own pixels; those that are not seen are missing. */
export function useThingBoxes(selectors: readonly string[]): Record<string, Box> {
  const { player } = useFilm();
  const [boxes, setBoxes] = useState<Record<string, Box>>({});
  // As text, an equal list in a new array does not run the effect again.
  const asked = JSON.stringify(selectors);
  useEffect(() => {
    let latest = 0;
    async function ask() {
      const own = ++latest;
      const link = player.link();
      const wanted = JSON.parse(asked) as string[];
      const found = link ? await Promise.all(wanted.map((selector) => link.request('query', selector))) : [];
      const handles = found.map((answer) => answer?.matches[0]?.handle);
      const known = handles.filter((handle) => handle !== undefined);
      const places = known.length > 0 ? await link?.request('probe', known) : null;
      // Rounds may finish out of order; one that a newer has overtaken is dropped.
      if (own !== latest) return;
      const seen = new Map(places?.elements.flatMap((one) => (one.visible ? [[one.handle, one.rect]] : [])));
      setBoxes(
        Object.fromEntries(
          wanted.flatMap((selector, at) => {
            // Handles stand in the order of the selectors, gaps included, so the index still fits;
            // a selector without a match finds no box.
            const box = seen.get(handles[at]!);
            return box && box.width * box.height > 0 ? [[selector, box]] : [];
          }),
        ),
      );
    }
    void ask();
    const stops = [player.on('seeked', () => void ask()), player.on('changed', () => void ask())];
    return () => {
      // No round's number equals this, so answers that arrive after the cleanup set nothing.
      latest = Infinity;
      stops.forEach((stop) => stop());
    };
  }, [player, asked]);
  return boxes;
}
