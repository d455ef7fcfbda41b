/** Motions that an element declares in an attribute, to be tried out. They run in previews alone: no render reads them. */
import { MOTION_PREVIEW_ATTR, MOTION_PREVIEW_TIMELINE } from '../marks.ts';
import type { Runtime } from '../runtime/runtime.ts';
import { isSetting, libraryOf, type Timeline } from './library.ts';

type Values = Record<string, number | string>;

interface Motion {
  start: number;
  duration: number;
  ease: string;
  /** The path of a curve, for films that have brought the library's plugin for those along. */
  customEase?: string;
  from: Values;
  to: Values;
}

export function readMotionDeclaration(text: string | null): Motion | null {
  try {
    const { start, duration, ease, customEase, from, to } = JSON.parse(text ?? '') as Record<string, unknown>;
    if (typeof start !== 'number' || typeof duration !== 'number' || start < 0 || duration <= 0) return null;
    if (!areValues(from) || !areValues(to)) return null;
    const named = (typeof ease === 'string' && ease.trim()) || 'none';
    return { start, duration, ease: named, ...(typeof customEase === 'string' && { customEase }), from, to };
  } catch {
    return null;
  }
}

function areValues(values: unknown): values is Values {
  const entries = typeof values === 'object' && values !== null && !Array.isArray(values) ? Object.entries(values) : [];
  const isValue = (value: unknown) => typeof value === 'string' || typeof value === 'number';
  return entries.length > 0 && entries.every(([name, value]) => !isSetting(name) && isValue(value));
}

/** Keeps one timeline with all declared motions among the film's own, which the runtime moves like those. */
export function followMotionDeclarations(page: Document, runtime: Runtime): void {
  let known: (Element | string | null)[] = [];
  const update = () => {
    const declaring = [...page.querySelectorAll(`[${MOTION_PREVIEW_ATTR}]`)];
    const now = declaring.flatMap((element) => [element, element.getAttribute(MOTION_PREVIEW_ATTR)]);
    if (now.length === known.length && now.every((part, at) => part === known[at])) return;
    known = now;
    buildMotionPreview(page, runtime, declaring);
    runtime.redraw();
  };
  // Not in the midst of the runtime's own look at the page.
  runtime.onChange(() => queueMicrotask(update));
}

function buildMotionPreview(page: Document, runtime: Runtime, declaring: readonly Element[]): void {
  const registry = runtime.registry() as unknown as Record<string, Timeline | undefined>;
  registry[MOTION_PREVIEW_TIMELINE]?.revert();
  delete registry[MOTION_PREVIEW_TIMELINE];
  const curves = (page.defaultView as { CustomEase?: { create: (id: string, path: string) => unknown } }).CustomEase;
  for (const element of declaring) {
    const motion = readMotionDeclaration(element.getAttribute(MOTION_PREVIEW_ATTR));
    if (!motion) continue;
    const { start, duration, customEase, from, to } = motion;
    const ease = (customEase && curves?.create('', customEase)) || motion.ease;
    registry[MOTION_PREVIEW_TIMELINE] ??= libraryOf(page)?.timeline({ paused: true });
    const settings = { duration, ease, overwrite: 'auto', immediateRender: false };
    registry[MOTION_PREVIEW_TIMELINE]?.fromTo(element, from, { ...to, ...settings }, start);
  }
}
