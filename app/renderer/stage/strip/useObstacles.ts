/*
 * Asks the player's page for its layers, leaves out those tied to the chosen one, and turns the
 * measured places of the rest into boxes. It does so at once and again whenever the player reports
 * `seeked` or `changed`. `obstaclesIn` holds the plain geometry apart from the requests, so it can
 * be tested without a player.
 */
import { parseInsetClipPath } from '@vantora/core/contract/crop.ts';
import type { Handle } from '@vantora/studio-contracts/preview/handle.ts';
import type { Place } from '@vantora/studio-contracts/preview/requests.ts';
import type { Box, Size } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { useFilm } from '../../studio/FilmContext.ts';

/** What reaches over so much of the picture both ways is its ground. */
const GROUND = 0.9;

/** Where other things are seen on the picture, in its own pixels. None of them holds the chosen one. */
export function useObstacles(chosen: Handle): readonly Box[] {
  const { player } = useFilm();
  const [places, setPlaces] = useState<readonly Box[]>([]);

  useEffect(() => {
    let over = false;
    async function look() {
      const link = player.link();
      const [layers, above] = await Promise.all([
        link?.requestNewest('strip layers', 'layers'),
        link?.requestNewest('strip ancestors', 'ancestors', [chosen]),
      ]);
      const inside = layers && (await link?.requestNewest('strip own', 'layers', chosen));
      // A box around the chosen thing or within it would otherwise count as standing in the way,
      // and push the strip off for no reason.
      const held = new Set([chosen, ...(above?.[0] ?? []), ...(inside ?? [])]);
      const others = layers?.filter((layer) => !held.has(layer));
      const answer = others && (await link?.requestNewest('strip places', 'probe', others));
      // `over` drops an answer that comes after the effect has ended, such as one for an earlier
      // choice. Without an answer the last boxes stay.
      if (answer && !over) setPlaces(obstaclesIn(answer.elements, player.store.getState().size));
    }
    const begin = () => void look();
    begin();
    const stops = [player.on('seeked', begin), player.on('changed', begin)];
    return () => {
      over = true;
      stops.forEach((stop) => stop());
    };
  }, [player, chosen]);

  return places;
}

/** Without grounds, and without what is hidden or cut off. */
export function obstaclesIn(places: readonly Place[], film: Size): Box[] {
  return places
    .filter(({ visible }) => visible)
    .map(({ rect, layout, clipPath }) => {
      const cut = parseInsetClipPath(clipPath ?? '', layout);
      // An element without layout size would make the next step divide by zero.
      if (!cut || layout.width === 0 || layout.height === 0) return rect;
      // The crop is in layout pixels, the rect in the picture's. If 200 layout pixels are seen as
      // 100, a crop of 50 takes off 25.
      const [across, down] = [rect.width / layout.width, rect.height / layout.height];
      return {
        x: rect.x + cut.left * across,
        y: rect.y + cut.top * down,
        width: rect.width - (cut.left + cut.right) * across,
        height: rect.height - (cut.top + cut.bottom) * down,
      };
    })
    .filter(
      ({ width, height }) => width > 0 && height > 0 && (width < film.width * GROUND || height < film.height * GROUND),
    );
}
