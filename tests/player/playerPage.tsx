import { createRoot } from 'react-dom/client';
import { CompositionPlayer } from '../../app/renderer/player/CompositionPlayer.tsx';
import { createPlayer } from '../../app/renderer/player/player.ts';

/** The player by itself, for a browser that is driven from outside. */
const player = createPlayer();
Object.assign(window, { player, ends: 0, desktop: { secret: 'the bridge' } });
player.onEnded(() => {
  globalThis.ends += 1;
});
createRoot(document.querySelector('main')!).render(<CompositionPlayer player={player} src="/film" />);
