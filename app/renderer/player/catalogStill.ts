/**
 * The page of which the app takes an item's picture: its preview at rest, as large as the window. `data-still` of the page
 * says "ready" or "failed".
 */
import { catalogAddress } from './catalogAddress.ts';
import { createCatalogPlayer, poseAtRest } from './catalogPlayer.ts';

/** What an item still moves by itself comes to rest in this time. Milliseconds. */
const SETTLING = 1_200;

/** The first word is the last: a failure while it comes to rest stays one. */
const tell = (state: 'ready' | 'failed') => {
  document.documentElement.dataset.still ??= state;
};

const name = new URLSearchParams(location.search).get('name') ?? '';
// A sealed frame does not tell that its page is missing. The answer is read to its end: no picture is taken while one is open.
const exists = fetch(catalogAddress(name)).then((answer) => answer.blob().then(() => answer.ok));
const player = createCatalogPlayer(name, exists);
player.setAttribute('assets-loading-ui', 'none');
player.addEventListener('error', () => tell('failed'));
player.addEventListener(
  'painted',
  () => {
    poseAtRest(player);
    setTimeout(tell, SETTLING, 'ready');
  },
  { once: true },
);
document.body.append(player);
