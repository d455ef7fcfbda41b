import type { Size } from '@vantora/studio-contracts/units.ts';
import type { Player } from '../../player/player.ts';
import type { PreviewLink } from '../../player/previewLink.ts';
import type { FilmPicture } from '../preview/filmPicture.ts';
import { collectLayerTargets, type LayerTarget } from './layerList.ts';

/** Milliseconds between two looks at the film, at least. */
const REST = 100;
/** The same while it plays: a list cannot be read any faster. */
const PLAYING_REST = 400;

/** Those that are on now and reach over an edge of the film: what the picture does not show of them can be outlined. */
export function offCanvasLayers(layers: readonly LayerTarget[], film: Size): LayerTarget[] {
  return layers.filter(
    ({ visible, rect: { x, y, width, height } }) =>
      visible && width > 2 && height > 2 && Math.max(-x, -y, x + width - film.width, y + height - film.height) > 1,
  );
}

type Followed = { player: Pick<Player, 'link' | 'on' | 'store'>; picture: Pick<FilmPicture, 'onShown'> };

/** Tells of them whenever the film, or its moment, has made them others. Returns its stop. */
export const followOffCanvas = (film: Followed, tell: (layers: LayerTarget[]) => void): (() => void) =>
  followLayers(
    film,
    async (link) => offCanvasLayers(await collectLayerTargets(link), film.player.store.getState().size),
    tell,
  );

/** The same for whatever `read` makes of the film's layers. */
export function followLayers<Layer extends LayerTarget>(
  { player, picture }: Followed,
  read: (link: PreviewLink) => Promise<Layer[]>,
  tell: (layers: Layer[]) => void,
): () => void {
  let state: 'clean' | 'looking' | 'stale' | 'stopped' = 'clean';
  let told: string | undefined;

  async function look() {
    state = 'looking';
    const link = player.link();
    const layers = link ? await read(link) : [];
    const news = JSON.stringify(layers.map(({ handle, label, rect, angle }) => [handle, label, rect, angle]));
    if (news !== told && !is('stopped')) tell(layers);
    told = news;
    const { playing } = player.store.getState();
    await new Promise((settle) => setTimeout(settle, playing ? PLAYING_REST : REST));
    if (is('stale') || (playing && !is('stopped'))) void look();
    else if (is('looking')) state = 'clean';
  }
  const is = (wanted: typeof state) => state === wanted;
  const mark = () => void (is('clean') ? look() : (state = 'stale'));

  const stops = (['ready', 'changed', 'seeked', 'size'] as const).map((name) => player.on(name, mark));
  stops.push(
    picture.onShown(mark),
    player.store.subscribe((now, before) => now.playing !== before.playing && mark()),
  );
  mark();
  return () => {
    state = 'stopped';
    for (const stop of stops) stop();
  };
}
