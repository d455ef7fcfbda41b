import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { catalogAddress } from './catalogAddress.ts';
import { captionTemplateOf } from './captionTemplates.ts';
import './playerElement.ts';
import type { PlayerElement } from './playerElement.ts';
import { PLAYER_TAG } from './playerMarks.ts';

/** Where an item shows what it is: captions are in full by then, transitions half way. */
const REST: Record<string, Seconds> = { caption: 1.75, other: 2 };

/** A silent player for one item of the catalogue. It loads once it is in the page and `mayLoad` has said yes. */
export function createCatalogPlayer(name: string, mayLoad = Promise.resolve(true), query = ''): PlayerElement {
  const player = document.createElement(PLAYER_TAG);
  player.dataset.restSeconds = String(captionTemplateOf(name) ? REST.caption : REST.other);
  player.toggleAttribute('muted', true);
  void mayLoad
    .catch(() => false)
    .then((may) => {
      if (!player.isConnected) return;
      if (may) player.setAttribute('src', catalogAddress(name) + query);
      else player.dispatchEvent(new Event('error'));
    });
  return player;
}

/** Stands still on the frame at its rest time; an item that is over by then, in its middle. */
export function poseAtRest(element: PlayerElement): void {
  const rest = Number(element.dataset.restSeconds);
  const time = rest < element.duration ? rest : element.duration / 2;
  const { framesPerSecond } = element.player.store.getState();
  element.seek(Math.round(time * framesPerSecond) / framesPerSecond);
}
