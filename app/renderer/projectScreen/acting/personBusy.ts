import type { Player } from '../../player/player.ts';

const MODIFIERS = new Set(['Shift', 'Control', 'Alt', 'Meta', 'CapsLock', 'Fn']);
const FILM = '[data-stage], [aria-label="Timeline"]';

/**
 * Calls `stop` as soon as the person does something with the film, or can no longer see it. Who writes in the chat goes on
 * writing. Returns its own stop.
 */
export function onPersonBusy(player: Player, stop: () => void): () => void {
  const over = new AbortController();
  const options = { capture: true, passive: true, signal: over.signal };
  const press = ({ target }: Event) => target instanceof Element && target.closest(FILM) && stop();
  const key = ({ key: name, target }: KeyboardEvent) => {
    const isWriting = target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea'));
    if (!MODIFIERS.has(name) && !isWriting) stop();
  };
  window.addEventListener('pointerdown', press, options);
  window.addEventListener('wheel', press, options);
  window.addEventListener('keydown', key, options);
  document.addEventListener('visibilitychange', () => document.hidden && stop(), options);
  const stops = [
    player.onSeek((byPerson) => byPerson && stop()),
    player.store.subscribe(({ playing }, before) => playing && !before.playing && stop()),
    player.on('pressed', stop),
    player.on('key', stop),
  ];
  return () => {
    over.abort();
    for (const end of stops) end();
  };
}
