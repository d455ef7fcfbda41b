/** Takes stretches of a recording out of an open film, and puts them back. Nothing is written until the film is. */
import type { Seconds, Span } from '@vantora/studio-contracts/units.ts';
import { WORD_ATTRIBUTES } from '@vantora/studio-contracts/words/cutRecords.ts';
import { SAME_MOMENT, SNAP_S } from '@vantora/studio-contracts/words/wordTime.ts';
import type { WordStretch } from '@vantora/studio-contracts/words/wordStretch.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { shiftRateLane, sourceTimeAt, timeAtSourceTime } from '../lanes/rateLane.ts';
import { isMediaElement } from '../timing/mediaTiming.ts';
import { cutItem, mediaAt } from './cutPieces.ts';
import { joinStretches, tidy, withoutStretches, type Stretch } from './hiddenTime.ts';
import { stretchInHost, type OpenFilm, type Scene } from './openFilm.ts';
import { isCutClip, type Item, type Timeline } from './openTimeline.ts';
import { playingClips, type PlayingClip } from './playingClips.ts';
import { placeItems } from './placeItems.ts';

export type Asked = Pick<WordStretch, 'src' | 'from' | 'to' | 'take'>;

/** How the sound goes over a join, where somebody has listened to the recording. */
export interface CutSound {
  fades: readonly [out: Seconds, into: Seconds];
  /** Second of the recording at which it is quiet. */
  quietAt?: Seconds;
}

interface PlayingItem extends PlayingClip {
  item: Item;
}

/** Seconds: less than this is no word of its own. */
const SLIVER = 0.01;

/** What plays some of the stretch, as the film was opened. */
export function playedIn({ timeline }: Scene, { src, from, to, take }: Asked): PlayingItem[] {
  const near = timeline.items.filter(({ recordings, whole, media, speed }) => {
    const seconds = (whole.to ?? Infinity) - whole.from;
    return recordings.includes(src) && media < to && media + sourceTimeAt(speed, seconds) > from;
  });
  const clips = [...placeItems(near, timeline.clock).values()].flatMap(({ item, start, end, isOut }): PlayingItem[] => {
    if (isOut || end === null || item.element.hasAttribute(ATTRIBUTE.hidden)) return [];
    const { element, family, rate } = item;
    const begins = timeline.clock.filmStart(item.whole.from).cut?.to ?? item.whole.from;
    const first = mediaAt(item, begins, timeline.clock);
    const duration = tidy(end - start);
    const speed = shiftRateLane(item.speed, begins - item.whole.from);
    const playsTo = tidy(first + sourceTimeAt(speed, duration));
    return [{ item, element, src, family, start, duration, from: first, playsTo, rate, speed }];
  });
  return playingClips(clips, () => true, familyOfTake(timeline, take)).filter(
    (clip): clip is PlayingItem => clip.from < to - SLIVER && clip.playsTo > from + SLIVER,
  );
}

function familyOfTake({ path, items }: Timeline, take: string | undefined): string | undefined {
  if (take === undefined) return undefined;
  const sign = take.lastIndexOf('#');
  const family = take.slice(sign + 1);
  const isElsewhere = sign > 0 && take.slice(0, sign) !== path && !items.some((item) => item.family === family);
  return isElsewhere ? '' : family;
}

/** Where a clip plays the stretch, on the whole clock. Scraps too short to be heard go with it. */
export function stretchOf({ clock, hidden }: Timeline, clip: PlayingItem, { from, to }: Asked): Stretch {
  const { start, duration, speed } = clip;
  const end = start + duration;
  const inFilm = (second: Seconds) => Math.round((start + timeAtSourceTime(speed, second - clip.from)) * 1000) / 1000;
  const [first, last] = [inFilm(from), inFilm(to)];
  const stretch = {
    from: clock.wholeStart(first < start + SNAP_S ? start : first),
    to: clock.wholeEnd(last > end - SNAP_S ? end : last),
  };
  for (const one of hidden) {
    if (one.to < stretch.from && stretch.from - one.to < SNAP_S) stretch.from = one.to;
    if (one.from > stretch.to && one.from - stretch.to < SNAP_S) stretch.to = one.from;
  }
  return stretch;
}

/** False where the film does not play the stretch, or not any more. */
export function cutOut(film: OpenFilm, asked: Asked, by: 'agent' | 'person', sound?: CutSound): boolean {
  const cuts = film.scenes.flatMap((scene) =>
    playedIn(scene, asked).map((clip) => ({ scene, clip, stretch: stretchOf(scene.timeline, clip, asked) })),
  );
  const isNew = cuts.filter(
    ({ scene, stretch }) => withoutStretches([stretch], joinStretches(scene.timeline.hidden)).length > 0,
  );
  for (const { scene, clip, stretch } of isNew) {
    for (const item of [clip.item, ...linkedTo(scene.timeline, clip.item, stretch)]) {
      item.source.setAttribute(item.element, WORD_ATTRIBUTES.splitRoot, item.family);
      cutAround(scene.timeline, item, stretch);
    }
    hide(scene, stretch, by);
    if (!sound) continue;
    const { seams } = scene.timeline;
    const isFirst = !seams.some(({ from }) => Math.abs(from - stretch.from) <= SAME_MOMENT);
    const tone = isFirst && sound.quietAt !== undefined && { tone: { src: clip.src, from: sound.quietAt } };
    seams.push({ ...stretch, fades: sound.fades, ...tone });
  }
  return isNew.length > 0;
}

/** Clips that are moved together lose the same time, whatever they play, and so do the pictures that a sound belongs to. */
function linkedTo({ items }: Timeline, { element, family, id }: Item, { from, to }: Stretch): Item[] {
  const link = element.getAttribute(ATTRIBUTE.link);
  return items.filter((item) => {
    if (item.id === id || !isMediaElement(item.element)) return false;
    if (link && item.element.getAttribute(ATTRIBUTE.link) === link) return true;
    const isThere = item.whole.from < to && (item.whole.to ?? Infinity) > from;
    return isThere && item.element.getAttribute(WORD_ATTRIBUTES.filmedWith) === family;
  });
}

/** Cuts a clip where it would else play on across the stretch; it may have been cut into pieces by now. */
function cutAround(timeline: Timeline, { family, recordings }: Item, { from, to }: Stretch): void {
  for (const item of [...timeline.items]) {
    const end = item.whole.to ?? Infinity;
    if (item.family !== family || item.recordings[0] !== recordings[0]) continue;
    if (item.whole.from < from - SAME_MOMENT && end > to + SAME_MOMENT) cutItem(timeline, item, from);
  }
}

function hide(scene: Scene, stretch: Stretch, by: 'agent' | 'person'): void {
  const { timeline } = scene;
  if (by === 'agent') timeline.byAgent.push(...withoutStretches([stretch], timeline.hidden));
  timeline.hidden = joinStretches([...timeline.hidden, stretch]);
  const inHost = stretchInHost(scene, stretch, false);
  if (inHost) hide(scene.host!.scene, inHost, by);
}

interface Missing {
  scene: Scene;
  item: Item;
  /** What is missing of it, on the whole clock. */
  stretch: Stretch;
}

/** What cuts have taken out of the stretch. */
export function missingOf(film: Pick<OpenFilm, 'scenes'>, asked: Asked): Missing[] {
  return film.scenes.flatMap((scene) => {
    const { timeline } = scene;
    const family = familyOfTake(timeline, asked.take);
    return timeline.items.flatMap((item) => {
      const { whole, media, speed, recordings } = item;
      if (
        !recordings.includes(asked.src) ||
        !isCutClip(item) ||
        whole.to === null ||
        (family !== undefined && item.family !== family)
      )
        return [];
      // Where the speed changes no second of the recording has a round one of the film: cuts are made at whole milliseconds.
      const wholeOf = (second: Seconds) => {
        const at = whole.from + timeAtSourceTime(speed, second - media);
        return typeof speed === 'number' ? at : Math.round(at * 1000) / 1000;
      };
      const from = Math.max(whole.from, wholeOf(asked.from));
      const to = Math.min(whole.to, wholeOf(asked.to));
      const cuts = timeline.hidden.filter((cut) => cut.from < to - SLIVER && cut.to > from + SLIVER);
      // What plays on across a cut has lost nothing there but its end.
      const own = cuts.filter((cut) => !(cut.from > whole.from + SAME_MOMENT && cut.to < whole.to! - SAME_MOMENT));
      return own.map((cut) => ({
        scene,
        item,
        stretch: { from: Math.max(from, cut.from), to: Math.min(to, cut.to) },
      }));
    });
  });
}

export const isByPerson = ({ scene, stretch }: Missing): boolean =>
  withoutStretches([stretch], scene.timeline.byAgent).some(({ from, to }) => to - from > SLIVER);

/** `words`: those of the recording. The pauses beside what comes back come with it, but no other word does. */
export function putBack(film: OpenFilm, asked: Asked, words: readonly Span[]): boolean {
  const before = words.filter(({ end }) => end <= asked.from + SLIVER).map(({ end }) => end);
  const after = words.filter(({ start }) => start >= asked.to - SLIVER).map(({ start }) => start);
  const wider = {
    ...asked,
    from: words.length > 0 ? Math.max(...before, 0) : asked.from,
    to: words.length > 0 ? Math.min(...after, Infinity) : asked.to,
  };
  const found = missingOf(film, asked);
  const places = new Set(found.map(({ scene, stretch }) => cutAt(scene, stretch)));
  const wide = missingOf(film, wider).filter(({ scene, stretch }) => places.has(cutAt(scene, stretch)));
  for (const { scene, item, stretch } of wide) show(scene, stretch, item);
  return found.length > 0;
}

const cutAt = ({ timeline }: Scene, { from }: Stretch) =>
  timeline.hidden.find((cut) => cut.from <= from + SAME_MOMENT && cut.to > from + SAME_MOMENT);

function show(scene: Scene, stretch: Stretch, item?: Item): void {
  const { timeline } = scene;
  const left = withoutStretches(timeline.hidden, [stretch]);
  // Scraps beside it that no edit can reach by themselves come along.
  const isScrap = ({ from, to }: Stretch) =>
    to - from < SNAP_S && (Math.abs(to - stretch.from) <= SAME_MOMENT || Math.abs(from - stretch.to) <= SAME_MOMENT);
  timeline.hidden = left.filter((one) => !isScrap(one));
  timeline.byAgent = withoutStretches(timeline.byAgent, [stretch]);
  if (item) for (const cut of timeline.hidden) cutAround(timeline, item, cut);
  const inHost = stretchInHost(scene, stretch, true);
  if (inHost) show(scene.host!.scene, inHost);
}
