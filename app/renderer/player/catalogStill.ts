/**
 * The page of which the app takes an item's picture: its preview at rest, as large as the window. `data-still` of the page
 * says "ready" or "failed".
 */
import { createPlayer } from './player.ts';

/** Seconds at which an item shows what it is. Captions are in full by then, transitions half way. */
const REST = { caption: 1.75, other: 2 };
/** What an item still moves by itself comes to rest in this time. Milliseconds. */
const SETTLING = 1_200;

const name = new URLSearchParams(location.search).get('name') ?? '';
const box = document.querySelector('div')!;
const player = createPlayer();

const tell = (state: 'ready' | 'failed') => {
  document.documentElement.dataset.still ??= state;
};

async function show() {
  const address = `/catalog/${encodeURIComponent(name)}/preview`;
  if (!(await fetch(address)).ok) return tell('failed');
  player.setMuted(true);
  player.attach(box);
  player.store.subscribe(({ at, size, duration }, before) => {
    const scale = Math.min(innerWidth / size.width, innerHeight / size.height);
    Object.assign(box.style, {
      inset: 'auto',
      width: `${size.width}px`,
      height: `${size.height}px`,
      transformOrigin: '0 0',
      transform: `translate(${(innerWidth - size.width * scale) / 2}px, ${(innerHeight - size.height * scale) / 2}px) scale(${scale})`,
    });
    if (at === 'empty' && before.at === 'loading') tell('failed');
    if (at !== 'painted' || before.at === 'painted') return;
    const rest = name.startsWith('zentrik-caption-') ? REST.caption : REST.other;
    player.seek(Math.min(rest, duration / 2 || rest));
    setTimeout(tell, SETTLING, 'ready');
  });
  player.load(address, name);
}

show().catch(() => tell('failed'));
