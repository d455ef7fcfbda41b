import type { LiveTween } from '@vantora/studio-contracts/preview/requests.ts';
import { COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';
import type { Runtime } from '../runtime/runtime.ts';
import { animatedProperties } from './animationScript.ts';
import type { Geometry } from './geometry.ts';
import type { Handles } from './handles.ts';
import { measureMovement, readTranslate } from './movement.ts';
import type { Answers } from './reading.ts';

/** A tween of the animation library; what begins with "_" is its own bookkeeping, which nothing public tells. */
interface Tween {
  vars: Record<string, unknown>;
  startTime: () => number;
  duration: () => number;
  totalDuration: () => number;
  time: () => number;
  /** Holds the parts of a tween with keyframes; 0 for any other. */
  timeline?: Clock | 0;
  parent?: Clock;
  /** Played from its end to its start, as `from` is. */
  _from?: boolean;
  _pt?: Change;
}
interface Clock {
  time: () => number;
  duration: () => number;
}
interface Change {
  p?: string;
  /** Value at the start, and what is added until the end. */
  s?: number;
  c?: number;
  d?: { _pt?: Change };
  _next?: Change;
}

const TRANSFORMS = new Set(
  'x y z xPercent yPercent scale scaleX scaleY scaleZ rotation rotate rotationX rotationY rotationZ skewX skewY transform motionPath'.split(
    ' ',
  ),
);

/** Whether the library writes the element's `transform`, now or at some time. */
export function ownsTransform(page: Document, element: Element): boolean {
  const known = (element as { _gsap?: { x?: unknown } })._gsap;
  return known?.x !== undefined || [...animatedProperties(page, element)].some((name) => TRANSFORMS.has(name));
}

interface Parts {
  page: Document;
  runtime: Runtime;
  handles: Handles;
  geometry: Geometry;
}

export function layerMotionRequests({
  page,
  runtime,
  handles,
  geometry,
}: Parts): Pick<Answers, 'layer-motion' | 'path-frame'> {
  const library = () => libraryOf(page);
  /** A timeline stops with its last tween; its composition goes on. */
  const timeOf = (element: Element) => {
    const id = element.parentElement?.closest(`[${names.compositionId}]`)?.getAttribute(names.compositionId) ?? '';
    return { time: runtime.state.currentTime - runtime.stage.startOfComposition(id), timeline: runtime.registry()[id] };
  };
  return {
    'layer-motion'(handle) {
      const element = handles.element(handle);
      if (!element) return null;
      const tweens = library()?.getTweensOf(element) ?? [];
      const { time, timeline } = timeOf(element);
      // Asking for a transform makes the library take it over, so only what it has already is read.
      const properties = new Set(animatedProperties(page, element));
      if (ownsTransform(page, element)) for (const name of ['x', 'y', 'rotation']) properties.add(name);
      const values = [...properties].map((name): [string, number] => [
        name,
        Number.parseFloat(String(library()?.getProperty(element, name))),
      ]);
      return {
        time,
        tweens: tweens.map((tween) =>
          read(tween, (tween.parent as unknown) === timeline ? time : (tween.parent?.time() ?? 0)),
        ),
        values: Object.fromEntries(values.filter(([, value]) => Number.isFinite(value))),
      };
    },
    'path-frame'(handle) {
      const element = handles.element(handle);
      if (!element || !ownsTransform(page, element)) return null;
      const { a, b, c, d } = measureMovement(element, geometry, readTranslate(getComputedStyle(element).translate));
      const [x, y] = ['x', 'y'].map((name) => Number(library()?.getProperty(element, name)) || 0) as [number, number];
      const box = geometry.boxOf(element);
      const [left, top] = [box.x + box.width / 2, box.y + box.height / 2];
      return { a, b, c, d, e: left - a * x - c * y, f: top - b * x - d * y };
    },
  };
}

interface Library {
  getTweensOf: (target: Element) => Tween[];
  getProperty: (target: Element, property: string) => unknown;
  set: (target: Element, values: Record<string, unknown>) => unknown;
}

const libraryOf = (page: Document) => (page.defaultView as unknown as { gsap?: Library } | null)?.gsap;

/** Degrees by which the library itself turns an element. */
export const turnOf = (page: Document, element: Element): number =>
  Number(libraryOf(page)?.getProperty(element, 'rotation')) || 0;

export function setTurn(page: Document, element: Element, rotation: number): void {
  libraryOf(page)?.set(element, { rotation, overwrite: false });
}

function read(tween: Tween, time: number): LiveTween {
  const start = tween.startTime();
  const now = time - start;
  // Times of the film are rounded to the millisecond on their way here.
  const isOn = now > -1e-3 && now < tween.totalDuration() + 1e-3;
  const clock = tween.timeline || tween;
  const ends = [...changesOf(tween)].map(({ p, s, c }): [string, number, number] => [p!, s!, s! + c!]);
  const [first, last] = tween._from ? [2, 1] : [1, 2];
  return {
    start,
    duration: tween.duration(),
    at: isOn
      ? clock.duration() > 0
        ? Math.min(100, Math.max(0, (clock.time() / clock.duration()) * 100))
        : 100
      : null,
    properties: propertiesOf(tween.vars),
    from: Object.fromEntries(ends.map((end) => [end[0], end[first] as number])),
    to: Object.fromEntries(ends.map((end) => [end[0], end[last] as number])),
  };
}

function* changesOf({ _pt }: { _pt?: Change }): Generator<Change> {
  for (let change = _pt; change; change = change._next) {
    if (change.d?._pt) yield* changesOf(change.d);
    else if (change.p && Number.isFinite(change.s) && Number.isFinite(change.c)) yield change;
  }
}

function propertiesOf({ keyframes, ...vars }: Record<string, unknown>): string[] {
  const frames = Array.isArray(keyframes)
    ? keyframes
    : Object.entries(keyframes ?? {}).map(([key, value]) =>
        Array.isArray(value) ? { [key]: value } : (value as unknown),
      );
  const parts = [vars, ...frames].filter((part) => typeof part === 'object' && part !== null);
  return [...new Set(parts.flatMap((part) => Object.keys(part as object)))];
}
