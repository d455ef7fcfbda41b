import { AUDIO_GROUP_TAG, COLOR_GROUP_TAG, COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';
import { parseNumeric } from '../contract/startExpression.ts';
import { createRuntimeStartTimeResolver, isHost, lengthOfTimeline, withinSlots } from '../timing/startTimeResolver.ts';
import { findTransitions, seenUntil } from '../transitions/findTransitions.ts';
import { AWAITED_ATTR, OFF_STAGE_ATTR, REDRAWN_ATTR, ROOMLESS_ATTR } from './contract.ts';
import { readMediaClip, type MediaClip } from './mediaClips.ts';
import { findRooms, shareRoom, withRoomForAll, type Room } from './rooms.ts';
import type { TimelineRegistry } from './timelines.ts';
import { createTransitions } from './transitions.ts';

/** When one element is on screen, in seconds of the film. */
interface ElementWindow {
  element: Element;
  start: number;
  /** Infinity: until the film ends. */
  end: number;
  /** Later than its end where it gives way to the next clip in a transition. */
  seenUntil: number;
}

/** `:where` gives way to every rule of the film's own. */
const STYLE = `
:where(body) { margin: 0 }
html { overflow: hidden !important }
[${OFF_STAGE_ATTR}], [${OFF_STAGE_ATTR}] *, [${names.hidden}], [${names.hidden}] * { visibility: hidden !important }
iframe { visibility: hidden !important }
[${ROOMLESS_ATTR}] { position: absolute !important }
[${REDRAWN_ATTR}], [${AWAITED_ATTR}] { object-position: 1000000px 0 !important }
${AUDIO_GROUP_TAG}, ${COLOR_GROUP_TAG} { display: none !important }
`;
const NEVER_SEEN = new Set(['SCRIPT', 'STYLE', 'LINK', 'META', 'TEMPLATE']);

/** Finds what has a time of its own in the page, and shows each at its time. */
export function createStage(page: Document) {
  let windows: ElementWindow[] = [];
  let rooms: Room[] = [];
  const played = createTransitions();
  let resolver = createRuntimeStartTimeResolver({ documentRef: page });
  let root: HTMLElement | null = null;
  const off = new WeakSet<Element>();

  const style = page.createElement('style');
  style.setAttribute(OFF_STAGE_ATTR, 'rule');
  style.textContent = STYLE;
  page.head?.append(style); // before any script of the film measures the page
  let size = '';

  const startOf = (element: Element) =>
    element instanceof HTMLMediaElement
      ? resolver.resolveMediaStartForElement(element)
      : resolver.resolveStartForElement(element, 0);

  return {
    root: () => root,
    windows: () => windows,
    resolver: () => resolver,

    /** Reads the page's times anew. */
    resolve(registry: TimelineRegistry, lengthOf: (element: Element) => number | null): MediaClip[] {
      if (!style.isConnected) (page.head ?? page.documentElement).append(style);
      root = page.querySelector<HTMLElement>(`[${names.compositionId}]`);
      pinSize();
      resolver = createRuntimeStartTimeResolver({
        timelineRegistry: registry,
        includeAuthoredTimingAttrs: true,
        documentRef: page,
      });
      const timed: Omit<ElementWindow, 'seenUntil'>[] = [];
      const media: MediaClip[] = [];
      for (const element of page.querySelectorAll(`[${names.start}], video, audio`)) {
        if (NEVER_SEEN.has(element.tagName) || element === root) continue;
        const begun = startOf(element);
        const seconds = secondsOf(element, registry) ?? lengthOf(element) ?? Infinity;
        const { start, end } = withinSlots(begun, begun + seconds, resolver.resolveHostSlotsForElement(element));
        if (element.hasAttribute(names.start)) timed.push({ element, start, end });
        if (element instanceof HTMLMediaElement) media.push(readMediaClip(element, begun, start, end));
      }
      const transitions = findTransitions(timed);
      played.resolve(transitions);
      const withEnd = <One extends { element: Element; end: number }>(one: One) => ({
        ...one,
        seenUntil: seenUntil(transitions, one.element, one.end),
      });
      windows = timed.map(withEnd);
      rooms = findRooms(page, windows);
      return media.map(withEnd);
    },
    /** A tween reads the values that it starts from when it first runs, also of a clip that is off stage. */
    withRoomForAll: (work: () => void) => (rooms.length > 0 ? withRoomForAll(page, work) : work()),

    /** When the clip enters that the element is or lies in. */
    clipStartOf(element: Element): number {
      const clip = element.closest(`[${names.start}]`);
      return clip && clip !== root ? startOf(clip) : 0;
    },
    /** Whether the clip that the element is or lies in is on screen at that time. */
    isOn(element: Element, time: number): boolean {
      const window = windows.find((one) => one.element === element.closest(`[${names.start}]`));
      return !window || (time >= window.start && time < window.seenUntil);
    },
    startOfComposition(id: string): number {
      const element = page.querySelector(`[${names.compositionId}="${CSS.escape(id)}"]`);
      return element && element !== root ? resolver.resolveClockZero(element) : 0;
    },

    /** At the film's end its last picture stays, so whoever ends there is still seen. */
    show(time: number, duration: number) {
      const seen = duration > 0 ? Math.min(time, duration - 1e-4) : time;
      for (const { element, start, seenUntil: end } of windows) {
        const isOff = seen < start || seen >= end;
        if (isOff === off.has(element)) continue;
        element.toggleAttribute(OFF_STAGE_ATTR, isOff);
        if (isOff) off.add(element);
        else off.delete(element);
      }
      for (const room of rooms) shareRoom(room, seen, (element) => off.has(element));
    },
  };

  /** A film is as large as it says, also where its styles leave that open. */
  function pinSize() {
    const [width, height] = [names.width, names.height].map((name) => parseNumeric(root?.getAttribute(name)) ?? 0);
    const rule =
      width && height ? `:where(body > [${names.compositionId}]) { width: ${width}px; height: ${height}px }` : '';
    if (rule === size) return;
    size = rule;
    style.textContent = STYLE + rule;
  }

  /** A scene without a written length stays as long as its own timeline runs. */
  function secondsOf(element: Element, registry: TimelineRegistry): number | null {
    const seconds = resolver.resolveDurationForElement(element);
    if (seconds !== null && seconds > 0) return seconds;
    if (!isHost(element)) return null;
    const mounted = element.querySelector(`:scope > [${names.compositionId}]`);
    return lengthOfTimeline(registry[mounted?.getAttribute(names.compositionId) ?? '']);
  }
}

export type Stage = ReturnType<typeof createStage>;
