/** The film's tweens as they run: what they do and when, and new times for them. */
import type { RetimedTween } from '@vantora/studio-contracts/preview/requests.ts';
import type { Handles } from './handles.ts';
import {
  isSetting,
  libraryOf,
  partsOf,
  propertiesOf,
  timelinesOf,
  valuesOf,
  type Timeline,
  type Tween,
} from './library.ts';
import type { Answers } from './reading.ts';

/** Elements whose looks a timeline changes. */
export function animatedElements(timeline: unknown): Set<HTMLElement> {
  const tweens = (timeline as Timeline | undefined)?.getChildren?.(true, true, false) ?? [];
  return new Set(tweens.flatMap((tween) => tween.targets?.() ?? []).filter((target) => target instanceof HTMLElement));
}

/**
 * Gives tweens of a running timeline other times, without running its script again. False, and nothing changed, where one
 * cannot be told from its neighbours, or where tweens that change the same thing overlap or would change their order: each
 * took its first values from what the one before had left.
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

  const spanOf = (tween: Tween, change?: RetimedTween) => {
    const start = change ? change.start + tween.delay() : tween.startTime();
    return { start, end: start + tween.totalDuration() * (change ? change.duration / tween.duration() || 1 : 1) };
  };
  const isBefore = (one: Tween, other: Tween) =>
    spanOf(one).end <= spanOf(other).start + 1e-3 &&
    spanOf(one, found.get(one)).end <= spanOf(other, found.get(other)).start + 1e-3;
  for (const tween of found.keys()) {
    const changed = propertiesOf(tween);
    const rivals = (tween.targets?.() ?? [])
      .flatMap((target) => libraryOf(page)?.getTweensOf(target as Element) ?? [])
      .filter((other) => other !== tween && propertiesOf(other).some((name) => changed.includes(name)));
    if (rivals.some((other) => other.parent !== own || !(isBefore(tween, other) || isBefore(other, tween))))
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
        at = one.startTime() + at / (one.timeScale() || 1);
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
        values: Object.fromEntries(Object.entries(values).filter(([name]) => !isSetting(name))),
        ...(vars.runBackwards === true && { from: true as const }),
        ...(typeof vars.ease === 'string' && { ease: vars.ease }),
        ...(repeat !== 0 && { repeat }),
      };
      const parts = partsOf(tween);
      const hasOwnTimes = parts.length > 1 && parts.every((part) => part.targets?.().length === 1);
      return (hasOwnTimes ? parts : [tween]).flatMap((part) => {
        const elements = (part.targets?.() ?? []).filter((target) => target instanceof Element);
        const offset = part === tween ? 0 : part.startTime();
        const seconds = part === tween ? tween.totalDuration() : part.duration();
        const [start, end] = [inFilm(tween, offset), inFilm(tween, offset + seconds)];
        return elements.length ? [{ ...shown, start, end, elements }] : [];
      });
    });
  });
}

export function animationRequests({ page, handles }: { page: Document; handles: Handles }) {
  return {
    'live-values'(handle, properties) {
      const element = handles.element(handle);
      return element ? valuesOf(page, element, properties) : null;
    },
  } satisfies Partial<Answers>;
}

/** What a message can carry: functions, elements and the library's own objects stay behind. */
function plain(value: unknown): unknown {
  const isData = (part: object) => Array.isArray(part) || Object.getPrototypeOf(part) === Object.prototype;
  const kept = (_key: string, part: unknown) =>
    typeof part === 'object' && part !== null && !isData(part) ? undefined : part;
  return JSON.parse(JSON.stringify(value, kept) ?? 'null');
}
