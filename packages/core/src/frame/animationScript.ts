import type { RetimedTween } from '@vantora/studio-contracts/preview/requests.ts';
import { PAGE_GLOBALS } from '../marks.ts';
import type { Handles } from './handles.ts';
import type { Answers } from './reading.ts';

/**
 * The only place that looks into the animation library: the editor shows and moves what its tweens say. Another library
 * would answer the same questions here.
 */
interface Tween {
  vars: Record<string, unknown>;
  targets?: () => unknown[];
  startTime: (seconds?: number) => number;
  duration: (seconds?: number) => number;
  delay: () => number;
  totalDuration?: () => number;
  timeScale?: () => number;
  timeline?: Timeline;
  parent?: Timeline;
  _initted?: number;
  _pt?: PropertyTween;
}
interface PropertyTween {
  p?: string;
  s?: number;
  c?: number;
  _next?: PropertyTween;
}
interface Timeline extends Tween {
  getChildren?: (nested?: boolean, tweens?: boolean, timelines?: boolean) => Tween[];
  time: () => number;
  seek: (seconds: number, suppressEvents?: boolean) => unknown;
}
interface Library {
  getTweensOf: (target: Element) => Tween[];
  getProperty: (target: Element, property: string) => unknown;
}

const libraryOf = (page: Document) => (page.defaultView as unknown as { gsap?: Library } | null)?.gsap;
const timelinesOf = (page: Document) =>
  Object.entries(
    (page.defaultView as unknown as Record<string, Record<string, Timeline>>)[PAGE_GLOBALS.timelines] ?? {},
  );

const SETTINGS = new Set([
  'duration',
  'delay',
  'ease',
  'stagger',
  'repeat',
  'yoyo',
  'overwrite',
  'parent',
  'runBackwards',
  'startAt',
  'immediateRender',
  'lazy',
  'data',
  'id',
  'stringFilter',
]);

/** Names of all that a timeline changes on the element at some time. */
export function animatedProperties(page: Document, element: Element): Set<string> {
  const found = new Set<string>();
  for (const { vars } of libraryOf(page)?.getTweensOf(element) ?? []) {
    const steps = Array.isArray(vars.keyframes) ? vars.keyframes : [vars.keyframes ?? {}];
    for (const name of [vars, ...steps].flatMap((part) => Object.keys(part as object)))
      if (!SETTINGS.has(name)) found.add(name);
  }
  return found;
}

/** Elements whose looks a timeline changes. */
export function animatedElements(timeline: unknown): Set<HTMLElement> {
  const tweens = (timeline as Timeline | undefined)?.getChildren?.(true, true, false) ?? [];
  return new Set(tweens.flatMap((tween) => tween.targets?.() ?? []).filter((target) => target instanceof HTMLElement));
}

/**
 * Gives tweens of a running timeline other times, without running its script again. False, and nothing changed, where one
 * cannot be told from its neighbours, or where tweens of one element would change their order: each took its first values
 * from what the one before had left.
 */
export function retimeTweens(page: Document, timeline: unknown, changes: readonly RetimedTween[]): boolean {
  const own = timeline as Timeline;
  const all = own.getChildren?.(false, true, false) ?? [];
  const placeOf = (tween: Tween) => tween.startTime() - tween.delay();
  const near = (one: number, other: number) => Math.abs(one - other) < 1e-3;
  const found = new Map<Tween, RetimedTween>();
  for (const change of changes) {
    const wanted = [...page.querySelectorAll(change.selector)];
    const tween = all.find(
      (one) =>
        !found.has(one) &&
        near(placeOf(one), change.wasStart) &&
        near(one.duration(), change.wasDuration) &&
        sameItems(one.targets?.() ?? [], wanted),
    );
    if (!tween) return false;
    found.set(tween, change);
  }

  const startAfter = (tween: Tween) => found.get(tween)?.start ?? placeOf(tween);
  const inOrder = (tweens: Tween[], start: (tween: Tween) => number) =>
    tweens.every((tween, at) => at === 0 || start(tweens[at - 1]!) <= start(tween));
  const touched = new Set([...found.keys()].flatMap((tween) => tween.targets?.() ?? []));
  for (const target of touched) {
    const row = all.filter((tween) => tween.targets?.().includes(target));
    if (
      !inOrder(
        row.toSorted((one, other) => placeOf(one) - placeOf(other)),
        startAfter,
      )
    )
      return false;
  }

  const now = own.time();
  own.seek(0, true); // what a tween has done so far is taken back at its old time
  for (const [tween, { start, duration }] of found) {
    if (tween.duration() !== duration) tween.duration(duration);
    tween.startTime(start + tween.delay());
  }
  own.seek(now, true);
  return true;
}

const sameItems = (one: unknown[], other: unknown[]) =>
  one.length === other.length && one.length > 0 && one.every((item) => other.includes(item));

/** What a tween does to elements, in seconds of the film. */
export interface FilmTween {
  /** The same for all parts of one call in the script. */
  tween: string;
  composition: string;
  start: number;
  end: number;
  /** What is animated, with the values that the script names. */
  values: Record<string, unknown>;
  from?: true;
  ease?: string;
  repeat?: number;
}

/** Every tween of the film, one for each element of a stagger. */
export function tweensOf(
  page: Document,
  startOf: (composition: string) => number,
): (FilmTween & { elements: Element[] })[] {
  return timelinesOf(page).flatMap(([composition, timeline]) => {
    const root = startOf(composition);
    const inFilm = (tween: Tween, seconds: number) => {
      let at = seconds;
      for (let one: Tween | undefined = tween; one && one !== timeline; one = one.parent)
        at = one.startTime() + at / (one.timeScale?.() || 1);
      return root + at;
    };
    return (timeline.getChildren?.(true, true, false) ?? []).flatMap((tween, place) => {
      const { vars } = tween;
      const computed = Object.keys(vars).filter((name) => typeof vars[name] === 'function');
      const values = {
        ...Object.fromEntries(computed.map((name) => [name, '(computed)'])),
        ...(plain(vars) as Record<string, unknown>),
      };
      const repeat = Number(vars.repeat) || 0;
      const shown = {
        tween: `${composition}:${place}`,
        composition,
        values: Object.fromEntries(
          Object.entries(values).filter(([name]) => !SETTINGS.has(name) && !/^on[A-Z]|^repeat/.test(name)),
        ),
        ...(vars.runBackwards === true && { from: true as const }),
        ...(typeof vars.ease === 'string' && { ease: vars.ease }),
        ...(repeat !== 0 && { repeat }),
      };
      const parts = tween.timeline?.getChildren?.(false, true, false) ?? [];
      const hasOwnTimes = parts.length > 1 && parts.every((part) => part.targets?.().length === 1);
      return (hasOwnTimes ? parts : [tween]).flatMap((part) => {
        const elements = (part.targets?.() ?? []).filter((target) => target instanceof Element);
        const offset = part === tween ? 0 : part.startTime();
        const seconds = part === tween ? (tween.totalDuration?.() ?? tween.duration()) : part.duration();
        const [start, end] = [inFilm(tween, offset), inFilm(tween, offset + seconds)];
        return elements.length ? [{ ...shown, start, end, elements }] : [];
      });
    });
  });
}

export function animationRequests({ page, handles }: { page: Document; handles: Handles }) {
  const snapshotOf = (tween: Tween, targets: Set<Element>): Record<string, unknown> => {
    const own = (tween.targets?.() ?? []).filter((target) => target instanceof Element);
    for (const target of own) targets.add(target);
    const parsed = [];
    for (let part = tween._pt; part; part = part._next) {
      if (typeof part.s === 'number') parsed.push({ p: part.p, s: part.s, c: part.c });
    }
    return {
      targets: own.map(handles.of),
      vars: plain(tween.vars),
      from: Boolean(tween.vars.runBackwards),
      initted: Boolean(tween._initted),
      parsed,
      start: tween.startTime(),
      duration: tween.duration(),
      ...(tween.timeline && {
        parts: (tween.timeline.getChildren?.(false, true, true) ?? []).map((part) => snapshotOf(part, targets)),
      }),
    };
  };

  return {
    'gsap-snapshot'() {
      const targets = new Set<Element>();
      const timelines = timelinesOf(page).map(([id, timeline]) => ({
        id,
        time: timeline.time(),
        defaultEase: easeOf(timeline),
        tweens: (timeline.getChildren?.(true, true, false) ?? []).map((tween) => snapshotOf(tween, targets)),
      }));
      return {
        time: timelines[0]?.time ?? 0,
        defaultEase: 'power1.out',
        targets: [...targets].map((target) => ({
          handle: handles.of(target),
          id: target.id,
          className: target.getAttribute('class') ?? '',
          values: valuesOf(page, target, [...animatedProperties(page, target)]),
        })),
        timelines,
      };
    },
    'live-values'(handle, properties) {
      const element = handles.element(handle);
      return element ? valuesOf(page, element, properties) : null;
    },
  } satisfies Partial<Answers>;
}

function easeOf(timeline: Timeline): string | null {
  const ease = (timeline.vars?.defaults as { ease?: unknown } | undefined)?.ease;
  return typeof ease === 'string' ? ease : null;
}

function valuesOf(page: Document, element: Element, properties: string[]): Record<string, number> {
  const library = libraryOf(page);
  const styles = getComputedStyle(element);
  const read = (name: string) =>
    Number.parseFloat(String(library ? library.getProperty(element, name) : styles.getPropertyValue(name)));
  return Object.fromEntries(properties.map((name) => [name, read(name)]).filter(([, value]) => Number.isFinite(value)));
}

/** What a message can carry: functions, elements and the library's own objects stay behind. */
function plain(value: unknown): unknown {
  const isData = (part: object) => Array.isArray(part) || Object.getPrototypeOf(part) === Object.prototype;
  const kept = (_key: string, part: unknown) =>
    typeof part === 'object' && part !== null && !isData(part) ? undefined : part;
  return JSON.parse(JSON.stringify(value, kept) ?? 'null');
}
