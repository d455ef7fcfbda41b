import type { Size } from '@vantora/studio-contracts/units.ts';
import type { Player } from '../../player/player.ts';
import type { FilmPicture } from '../preview/filmPicture.ts';
import { collectLayerTargets, type LayerTarget } from './layerList.ts';

/** Milliseconds between two looks at the film, at least. */
const REST = 100;

/** Those that are on now and reach over an edge of the film: what the picture does not show of them can be outlined. */
export function offCanvasLayers(layers: readonly LayerTarget[], film: Size): LayerTarget[] {
  return layers.filter(
    ({ visible, rect: { x, y, width, height } }) =>
      visible && width > 2 && height > 2 && Math.max(-x, -y, x + width - film.width, y + height - film.height) > 1,
  );
}

/** Tells of them whenever the film, or its moment, has made them others. Returns its stop. */
export function followOffCanvas(
  { player, picture }: { player: Pick<Player, 'link' | 'on' | 'store'>; picture: Pick<FilmPicture, 'onShown'> },
  tell: (layers: LayerTarget[]) => void,
): () => void {
  let state: 'clean' | 'looking' | 'stale' | 'stopped' = 'clean';
  let told = '[]';

  async function look() {
    state = 'looking';
    const link = player.link();
    const layers = offCanvasLayers(link ? await collectLayerTargets(link) : [], player.store.getState().size);
    const news = JSON.stringify(layers.map(({ handle, rect, angle }) => [handle, rect, angle]));
    if (news !== told && !is('stopped')) tell(layers);
    told = news;
    await new Promise((settle) => setTimeout(settle, REST));
    if (is('stale')) await look();
    else if (is('looking')) state = 'clean';
  }
  const is = (wanted: typeof state) => state === wanted;
  const mark = () => void (is('clean') ? look() : (state = 'stale'));

  const stops = (['ready', 'changed', 'seeked', 'size'] as const).map((name) => player.on(name, mark));
  stops.push(picture.onShown(mark));
  mark();
  return () => {
    state = 'stopped';
    for (const stop of stops) stop();
  };
}
