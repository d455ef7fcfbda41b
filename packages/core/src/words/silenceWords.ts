/** Silences stretches of a recording where they are, and lays new speech over them. The film keeps its length. */
import { escapeAttribute } from '@vantora/parsers/html/patchTag.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { SILENCE, WORD_ATTRIBUTES } from '@vantora/studio-contracts/words/cutRecords.ts';
import { SAME_MOMENT } from '@vantora/studio-contracts/words/wordTime.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE, freshEditId } from '../contract/names.ts';
import { readClipTiming } from '../timing/clipTiming.ts';
import { lend, ownText } from './attributeMemory.ts';
import { cutItem } from './cutPieces.ts';
import { playedIn, stretchOf, type Asked } from './cutWords.ts';
import type { OpenFilm, Scene } from './openFilm.ts';
import type { Item } from './openTimeline.ts';

/**
 * A piece of a clip that has just been silenced, with what is needed to lay new words over it.
 */
interface Silenced {
  scene: Scene;
  item: Item;
  /** Seconds of the film. */
  start: Seconds;
}

/** Of the element that speaks them. */
export const newWordsId = (fix: string) => `words-${fix}`;

/**
 * Silenced pieces and the new words over them carry the same fix, which is how they are found
 * together again. Null on an element that has none.
 */
const fixOf = ({ element }: Item) => element.getAttribute(WORD_ATTRIBUTES.fix);

/** Nothing where no clip plays the stretch aloud. */
function silenceAs(film: OpenFilm, asked: Asked, fix: string): Silenced[] {
  return film.scenes.flatMap((scene) =>
    playedIn(scene, asked).flatMap((clip): Silenced[] => {
      const { timeline } = scene;
      let { item } = clip;
      // A clip that has a fix already keeps it; overwriting it would part it from its new words.
      if (fixOf(item) !== null) return [];
      const { from, to } = stretchOf(timeline, clip, asked);
      const name = `${item.element.id || item.family}-${fix}`;
      // The end is cut off first, so that `item` is still the front piece when its beginning is
      // cut. For a clip over 0 to 10 and a stretch from 4 to 6, the first cut leaves 0 to 6 and
      // the second hands back 4 to 6. An edge within SAME_MOMENT of the stretch is not cut, which
      // avoids tiny pieces.
      if ((item.whole.to ?? Infinity) > to + SAME_MOMENT) cutItem(timeline, item, to, `${name}-on`);
      if (item.whole.from < from - SAME_MOMENT) item = cutItem(timeline, item, from, name);
      const { source, element } = item;
      // The volume is lent, not just overwritten, so that `unsilence` can bring back the element's
      // own.
      lend(source, element, ATTRIBUTE.volume, '0');
      source.setAttribute(element, WORD_ATTRIBUTES.fix, fix);
      return [{ scene, item, start: timeline.clock.filmStart(item.whole.from).at }];
    }),
  );
}

/**
 * True means that the film has been changed, not only that the stretch was found.
 */
export const silence = (film: OpenFilm, asked: Asked): boolean =>
  silenceAs(film, asked, freeFix(film, SILENCE)).length > 0;

/**
 * The lowest number that no item in any scene has: with 1 and 3 taken it is 2. It has to be free
 * in the whole film, because `unsilence` looks for a fix in all scenes.
 */
function freeFix({ scenes }: OpenFilm, kind: string): string {
  const taken = new Set(scenes.flatMap(({ timeline }) => timeline.items.map(fixOf)));
  let number = 1;
  while (taken.has(kind + number)) number += 1;
  return kind + number;
}

/** How often the film plays the stretch: a picture and its sound play it together. */
export function timesPlayed(film: OpenFilm, asked: Asked): number {
  // `start - from / rate` is when second 0 of the recording would play. A picture with start 12
  // and from 4 and a sound with start 10 and from 2, both at rate 1, give 8.0 and count once. The
  // scene's number keeps equal times in different scenes apart.
  const times = film.scenes.flatMap((scene, number) =>
    playedIn(scene, asked).map(({ start, from, rate }) => `${number} ${(start - from / rate).toFixed(1)}`),
  );
  return new Set(times).size;
}

/** False where other words are spoken over them already. */
export function speakAnew(film: OpenFilm, asked: Asked, audio: ProjectPath, duration: Seconds): boolean {
  const fix = freeFix(film, 'fix-');
  // Every clip that plays the stretch is silenced, but the new words are laid only over the first
  // one.
  const [first] = silenceAs(film, asked, fix);
  if (!first) return false;
  const { scene, item, start } = first;
  const { source, root, items } = scene.timeline;
  const tracks = items.map(({ element }) => readClipTiming(element).trackIndex);
  // The piece's volume is 0 by now, so its own is asked of `ownText`. The path is encoded part by
  // part to keep its slashes, and the track lies one above the highest in the scene.
  const attributes = {
    id: newWordsId(fix),
    [ATTRIBUTE.editId]: freshEditId(),
    class: 'clip',
    [ATTRIBUTE.label]: 'New words',
    src: audio.split('/').map(encodeURIComponent).join('/'),
    [ATTRIBUTE.start]: String(Math.round(start * 1000) / 1000),
    [ATTRIBUTE.duration]: String(Math.round(duration * 1000) / 1000),
    [ATTRIBUTE.trackIndex]: String(Math.max(...tracks) + 1),
    [ATTRIBUTE.volume]: ownText(item.element, ATTRIBUTE.volume) ?? '1',
    [WORD_ATTRIBUTES.fix]: fix,
  };
  const written = Object.entries(attributes).map(([name, value]) => ` ${name}="${escapeAttribute(value, '"')}"`);
  source.insertInside(root, `<audio${written.join('')}></audio>`);
  return true;
}

/** Gives back the silences and fixes that lie over the stretch. False where there is none; `isWanted`: else it only looks. */
export function unsilence(film: OpenFilm, asked: Asked, isWanted: boolean): boolean {
  // The fixes are gathered before anything changes, as the loop below takes away the attribute
  // that they are read from.
  const found = film.scenes.flatMap((scene) => playedIn(scene, asked).flatMap(({ item }) => fixOf(item) ?? []));
  // A fix is undone wherever it occurs, also in scenes where the stretch was not looked up.
  // Without `isWanted` the list is empty and nothing is touched.
  for (const { timeline } of isWanted ? film.scenes : [])
    for (const item of timeline.items.filter((one) => found.includes(fixOf(one)!))) {
      const { source, element, wrapper } = item;
      // New words are removed as a whole, while silenced pieces stay and get their volume back.
      // The pieces are not joined again.
      if (element.id === newWordsId(fixOf(item)!)) {
        source.remove(wrapper ?? element);
        // The item leaves the timeline along with its element, or later edits would still find it.
        // The loop runs over a filtered copy, so this skips none.
        timeline.items.splice(timeline.items.indexOf(item), 1);
        continue;
      }
      lend(source, element, ATTRIBUTE.volume, undefined);
      source.setAttribute(element, WORD_ATTRIBUTES.fix, null);
    }
  return found.length > 0;
}
