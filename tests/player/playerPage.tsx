/*
 * Puts one player showing /film on the page and hands it to the tests as globals, with the events
 * gathered so far. The listeners are attached before the source is set, so that early events are
 * caught too.
 */
import { lendFrames } from '../../app/renderer/studio/media/lendFrames.ts';
import { PlayerElement } from '../../app/renderer/player/playerElement.ts';

/** The player by itself, for a browser that is driven from outside. */
const element = new PlayerElement();
const told: string[] = [];
Object.assign(window, { element, told, player: element.player, ends: 0, desktop: { secret: 'the bridge' } });
for (const type of ['ready', 'assetsready', 'painted', 'ended', 'error'])
  element.addEventListener(type, () => told.push(type));
element.player.onEnded(() => {
  globalThis.ends += 1;
});
lendFrames(element.player, (source) => source);
element.setAttribute('assets-loading-ui', 'none');
element.setAttribute('src', '/film');
document.querySelector('main')!.append(element);
