/** What the editor asks of the animation library. What begins with "_" is its own bookkeeping, which nothing public tells. */
import { PAGE_GLOBALS } from '../marks.ts';

export interface Tween {
  vars: Record<string, unknown>;
  targets?: () => unknown[];
  startTime: (seconds?: number) => number;
  duration: (seconds?: number) => number;
  totalDuration: () => number;
  delay: () => number;
  time: () => number;
  timeScale: () => number;
  /** Holds the parts of a tween with keyframes or a stagger; 0 for any other. */
  timeline?: Timeline | 0;
  parent?: Timeline;
  /** Played from its end to its start, as `from` is. */
  _from?: boolean;
  _initted?: number;
  _pt?: Change;
}

export interface Change {
  p?: string;
  /** Value at the start, and what is added until the end. */
  s?: number;
  c?: number;
  d?: { _pt?: Change };
  _next?: Change;
}

export interface Timeline extends Tween {
  getChildren?: (nested?: boolean, tweens?: boolean, timelines?: boolean) => Tween[];
  seek: (seconds: number, suppressEvents?: boolean) => unknown;
  fromTo: (target: Element, from: object, to: object, position: number) => unknown;
  revert: () => unknown;
}

interface Library {
  getTweensOf: (target: Element) => Tween[];
  getProperty: (target: Element, property: string, unit?: string) => unknown;
  set: (target: Element, values: Record<string, unknown>) => unknown;
  timeline: (settings: object) => Timeline;
  parseEase: (name: string) => unknown;
}

export const libraryOf = (page: Document) => (page.defaultView as unknown as { gsap?: Library } | null)?.gsap;

export const timelinesOf = (page: Document) =>
  Object.entries(
    (page.defaultView as unknown as Record<string, Record<string, Timeline>>)[PAGE_GLOBALS.timelines] ?? {},
  );

/** The parts of a tween with keyframes or a stagger. */
export const partsOf = ({ timeline }: Tween): Tween[] => (timeline && timeline.getChildren?.(false, true, false)) || [];

const SETTING =
  /^(?:duration|delay|ease|easeEach|stagger|repeat.*|yoyo.*|overwrite|parent|runBackwards|startAt|immediateRender|lazy|data|id|stringFilter|on[A-Z].*)$/;

export const isSetting = (name: string): boolean => SETTING.test(name);

/** Names of all that a tween changes, in whichever form its keyframes are written. */
export function propertiesOf({ vars: { keyframes, ...vars } }: Tween): string[] {
  const frames = Array.isArray(keyframes)
    ? keyframes
    : Object.entries(keyframes ?? {}).map(([key, value]) =>
        Array.isArray(value) ? { [key]: value } : (value as unknown),
      );
  const parts = [vars, ...frames].filter((part) => typeof part === 'object' && part !== null);
  return [...new Set(parts.flatMap((part) => Object.keys(part as object)))].filter((name) => !isSetting(name));
}

/** Names of all that a timeline changes on the element at some time. */
export const animatedProperties = (page: Document, element: Element): Set<string> =>
  new Set((libraryOf(page)?.getTweensOf(element) ?? []).flatMap(propertiesOf));

const TRANSFORM = /^(?:[xyz]|[xy]Percent|scale[XYZ]?|rotate|rotation[XYZ]?|skew[XY]|transform|motionPath)$/;

/** Whether the library writes the element's `transform`, now or at some time. */
export const ownsTransform = (page: Document, element: Element): boolean =>
  memoryOf(element)?.x !== undefined || [...animatedProperties(page, element)].some((name) => TRANSFORM.test(name));

const memoryOf = (element: Element) => (element as { _gsap?: { x?: unknown } })._gsap;

const LENGTH = /^(?:x|y|left|top|right|bottom|width|height)$/;

/** Values by the script's names; lengths in pixels. What is no number is left out. */
export function valuesOf(page: Document, element: Element, properties: Iterable<string>): Record<string, number> {
  const library = libraryOf(page);
  const [wasOwned, style] = [memoryOf(element)?.x !== undefined, element.getAttribute('style')];
  const read = (name: string) =>
    library
      ? library.getProperty(element, name, LENGTH.test(name) ? 'px' : undefined)
      : getComputedStyle(element).getPropertyValue(name);
  const values = [...properties].map((name): [string, number] => [name, Number.parseFloat(String(read(name)))]);
  // Asking for a part of the transform makes the library take all of it over.
  if (!wasOwned && memoryOf(element)?.x !== undefined) {
    delete memoryOf(element)!.x;
    if (style === null) element.removeAttribute('style');
    else element.setAttribute('style', style);
  }
  return Object.fromEntries(values.filter(([, value]) => Number.isFinite(value)));
}
