/** What only the running page knows for sure: when everything plays, and how large. */
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { parseNumeric } from '@vantora/core/contract/startExpression.ts';
import type { LanePoint } from '@vantora/core/lanes/automation.ts';
import { laneAfter, sourceTimeAt } from '@vantora/core/lanes/rateLane.ts';
import { RUNTIME_BOOTSTRAP_ATTR } from '@vantora/core/marks.ts';
import { groupKey } from '@vantora/core/runtime/groups.ts';
import { groupOf, lanesOf } from '@vantora/core/runtime/mediaClips.ts';
import { writtenVolume } from '@vantora/core/runtime/scriptedVolume.ts';
import { readElementPlaybackRate, readLoopOffset, readMediaStart } from '@vantora/core/timing/mediaTiming.ts';
import { createRuntimeStartTimeResolver, withinSlots } from '@vantora/core/timing/startTimeResolver.ts';
import { findTransitions, seenUntil } from '@vantora/core/transitions/findTransitions.ts';
import {
  CAPTURE_ID,
  type Clip,
  type FilmFacts,
  type FootageClip,
  FOOTAGE_TAG,
  type Level,
  SOUND_TAG,
  SOURCE_ATTR,
} from './messages.ts';
import { sizePictures } from './sizePictures.ts';

/** Seconds between two looks at how loud a script makes a sound; in films of more than a minute they are fewer. */
const FADER_STEP = 1 / 30;
/**
 * Beyond 2000 / 30, about 67 seconds, the step grows instead of the count: a film of 120 seconds
 * is looked at every 0.06.
 */
const MOST_LOOKS = 2000;

interface FilmPlayer {
  renderSeek(seconds: number): Promise<boolean>;
  isFree(): Promise<boolean>;
  getDuration(): number;
}

/**
 * Sizing pictures and reading faders may both move the one player, so they are awaited one after
 * the other. What is read after them, such as lost pictures and backgrounds, is read at the moment
 * the last seek left.
 */
export async function readFilm(player: FilmPlayer): Promise<FilmFacts> {
  const isFree = await player.isFree();
  const seconds = player.getDuration();
  const times = createRuntimeStartTimeResolver({
    documentRef: document,
    timelineRegistry: (window as unknown as { __timelines: Record<string, undefined> }).__timelines,
    includeAuthoredTimingAttrs: true,
  });
  const clipOf = (element: HTMLElement): Clip => {
    const { start, end, missed } = windowOf(element);
    const lane = lanesOf(element).find(({ target, points }) => target === 'rate' && points.length > 0);
    const rate = lane ?? readElementPlaybackRate(element);
    const loops = element.hasAttribute('loop');
    // Source time used up before the clip is first seen. A clip that plays once starts that much
    // further into its source; a looping one keeps its mediaStart and hands the time on as looped.
    const passed = readLoopOffset(element) + sourceTimeAt(rate, missed);
    return {
      source: new URL(element.getAttribute(SOURCE_ATTR)!, document.baseURI).href,
      start,
      end,
      mediaStart: readMediaStart(element) + (loops ? 0 : passed),
      rate: lane && missed > 0 ? laneAfter(lane, missed) : rate,
      loops,
      ...(loops && { looped: passed }),
    };
  };
  /** `missed`: what has played of it before its scene is entered. */
  const windowOf = (element: HTMLElement) => {
    const begun = times.resolveMediaStartForElement(asMedia(element));
    // Without a known duration the clip runs to the end of the film.
    const end = Math.min(begun + (times.resolveDurationForElement(element) ?? Infinity), seconds);
    const window = withinSlots(begun, end, times.resolveHostSlotsForElement(element));
    // Media begun at 2 whose window opens at 5 has missed 3 seconds.
    return { ...window, missed: window.start - begun };
  };

  const videos = [...document.querySelectorAll<HTMLElement>(FOOTAGE_TAG)];
  const transitions = document.querySelector(`[${names.transition}]`)
    ? findTransitions(
        [...document.querySelectorAll<HTMLElement>(`[${names.start}]`)].map((element) => ({
          element,
          ...windowOf(element),
        })),
      )
    : [];
  // The index counts all footage elements, before the unseen are dropped: capture.ts looks
  // elements up by it, in the same document order.
  const clips = videos.map((video, index) => {
    const clip = clipOf(video);
    return { video, index, ...clip, end: Math.min(seconds, seenUntil(transitions, video, clip.end)) };
  });
  const shown = clips.filter(({ start, end, video }) => end > start && !video.closest(`[${names.hidden}]`));
  const footage: FootageClip[] = [];
  // One clip at a time, since sizing is given a way to seek, and the seeks of two clips would
  // disturb each other.
  for (const { video, ...clip } of shown)
    footage.push({ ...clip, ...(await sizePictures(video, clip, (at) => player.renderSeek(at))) });

  const sounding = document.querySelectorAll<HTMLElement>(`${SOUND_TAG}, ${FOOTAGE_TAG}`);
  const faders = await readFaders([...sounding], seconds, player);
  const sounds = [...sounding].flatMap((element) => {
    const group = groupOf(element);
    const silent =
      element.hasAttribute('muted') ||
      element.getAttribute(names.hasAudio) === 'false' ||
      element.closest(`[${names.hidden}]`) !== null ||
      group?.hasAttribute(names.hidden) === true;
    if (silent || !element.getAttribute(SOURCE_ATTR)) return [];
    const clip = clipOf(element);
    const level = levelOf(element);
    // With missed above 0 the beginning went unheard: lanes are moved on by it and the fade-in is
    // left out.
    const { missed } = windowOf(element);
    // What a script makes of the volume takes the place of the written one, and gives way to a lane.
    const hasLane = level.lanes.some(({ target, points }) => target === 'volume' && points.length > 0);
    // Undefined also when the sound never left its written volume; then the written gain holds. A
    // fader already holds the full volume, so gain becomes 1, and its times count from the clip:
    // film second 5 in a clip from 3 becomes 2.
    const fader = hasLane ? undefined : faders?.get(element);
    return {
      ...clip,
      ...level,
      lanes: missed > 0 ? level.lanes.map((lane) => laneAfter(lane, missed)) : level.lanes,
      gain: fader ? 1 : level.gain,
      fader: fader?.map(({ t, v }) => ({ t: t - clip.start, v })) ?? null,
      fadeIn: missed > 0 ? 0 : (parseNumeric(element.getAttribute(names.fadeIn)) ?? 0),
      fadeOut: parseNumeric(element.getAttribute(names.fadeOut)) ?? 0,
      group: group && { ...levelOf(group), id: groupKey(group) },
    };
  });

  // Complete with no width means that loading failed; a picture still on its way is not complete
  // and is not counted.
  const lost = [...document.images].filter((image) => image.src && image.complete && image.naturalWidth === 0);
  const lostPictures = lost.map((image) => {
    const clip = image.closest(`[${names.start}]`);
    return { address: image.getAttribute('src')!, start: clip ? times.resolveStartForElement(clip) : 0 };
  });
  // Only a face whose loading was tried and failed has this status. Several faces may share a
  // family, hence the Set below.
  const lostFonts = [...document.fonts].filter(({ status }) => status === 'error').map(({ family }) => family);
  const behind = [document.documentElement, document.body, document.querySelector(`[${names.compositionId}]`)!];
  const isOpen = behind.every(isTransparent);
  const canDraw = 'requestPaint' in HTMLCanvasElement.prototype;
  // An audio element counts even when muted, a video only when it is not.
  const addsSound = [...document.querySelectorAll('audio, video')].some(
    (media) => media instanceof HTMLAudioElement || (media instanceof HTMLVideoElement && !media.muted),
  );
  return {
    seconds,
    footage,
    sounds,
    lostPictures,
    lostFonts: [...new Set(lostFonts)],
    addsSound,
    isOpen,
    canDraw,
    isFree,
  };
}

export function isTransparent(element: Element): boolean {
  const { backgroundColor, backgroundImage } = getComputedStyle(element);
  // An opaque colour is computed as rgb(...), without alpha. rgba(0, 0, 0, 0) passes, rgba(0, 0,
  // 0, 0.5) does not, and a gradient fails whatever the colour.
  return /^rgba\(.*, 0\)$/.test(backgroundColor) && backgroundImage === 'none';
}

/** What stands in a video's place is timed as the video was. */
function asMedia(element: HTMLElement) {
  return new Proxy(element, {
    get(real, name) {
      if (name === 'localName') return real.localName === SOUND_TAG ? 'audio' : 'video';
      // Read from the real element, with methods bound to it, because DOM getters and methods
      // throw when called on a proxy.
      const value: unknown = Reflect.get(real, name);
      return typeof value === 'function' ? value.bind(real) : value;
    },
  });
}

/** Steps through the film, if its script speaks of volume at all. */
async function readFaders(sounding: Element[], seconds: number, player: FilmPlayer) {
  const own = [...document.querySelectorAll(`script:not([${RUNTIME_BOOTSTRAP_ATTR}])`)];
  if (!own.some(({ id, textContent }) => id !== `${CAPTURE_ID}-script` && /\bvolume\b/.test(textContent)))
    return undefined;
  const faders = new Map(sounding.map((element) => [element, [] as LanePoint[]]));
  for (let t = 0; t < seconds; t += Math.max(FADER_STEP, seconds / MOST_LOOKS)) {
    await player.renderSeek(t);
    for (const [element, points] of faders) {
      const v = (element as HTMLElement & { volume: number }).volume;
      // Volumes 1, 1, 1 at looks 0, 1, 2 leave looks 0 and 2: the middle one goes when the third
      // arrives.
      if (points.at(-1)?.v === v && points.at(-2)?.v === v) points.pop(); // only the ends of a level stretch count
      points.push({ t, v });
    }
  }
  // Sounds whose volume never left the written one are dropped, so that their gain stays as
  // written. A Map allows deletion while it is walked.
  for (const [element, points] of faders)
    if (points.every(({ v }) => v === writtenVolume(element))) faders.delete(element);
  return faders;
}

function levelOf(element: Element): Level {
  return {
    gain: writtenVolume(element),
    lanes: lanesOf(element),
    effects: element.getAttribute(names.effects),
  };
}
