import { readFilmSize } from '@vantora/core/source/filmSize.ts';
import type { OpenSource } from '@vantora/core/source/openSource.ts';
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import type { CatalogItem } from '@vantora/studio-contracts/bridge/areas/catalog.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import type { Point } from '@vantora/studio-contracts/units.ts';

export interface FittedBlock extends Pick<CatalogItem, 'tags' | 'title'> {
  /** Where its middle is wanted, in pixels of the film; the film's own middle unless given. */
  point?: Point | undefined;
}

/** In a film of another shape a block is seen whole; a transition hides all of the picture. */
export function fitBlock(source: OpenSource, host: HtmlElement, html: string, { point, tags }: FittedBlock): void {
  const [film, own] = [readFilmSize(source.text()), readFilmSize(html)];
  if (!film || !own || (film.width === own.width && film.height === own.height)) return;
  const [across, down] = [film.width / own.width, film.height / own.height];
  const whole = Math.min(across, down);
  const [x, y] = tags.includes('transition') ? [across, down] : [whole, whole];
  const middle = point ?? { x: film.width / 2, y: film.height / 2 };
  const within = (room: number, wanted: number) => Math.round(Math.min(room, Math.max(0, wanted)));
  const left = within(film.width - own.width * x, middle.x - (own.width * x) / 2);
  const top = within(film.height - own.height * y, middle.y - (own.height * y) / 2);
  const size = `width: ${own.width}px; height: ${own.height}px`;
  const scale = `transform-origin: 0 0; transform: scale(${roundForSource(x)}, ${roundForSource(y)})`;
  source.setAttribute(host, 'style', `position: absolute; left: ${left}px; top: ${top}px; ${size}; ${scale}`);
}
