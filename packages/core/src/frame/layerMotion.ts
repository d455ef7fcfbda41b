/*
 * Tells which tweens act on an element at the shown moment, and how its `x` and `y` map to its
 * place in the composition. Tweens lying directly in the registered timeline are read against the
 * composition's time, others against their parent's clock; their endpoints come from the library's
 * linked lists of changes. The mapping joins movement measured on the page with the current values
 * into one affine matrix.
 */
import type { LiveTween } from '@vantora/studio-contracts/preview/requests.ts';
import { COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';
import { quantizeSeekTime } from '../runtime/mediaElementTime.ts';
import type { Runtime } from '../runtime/runtime.ts';
import { layoutOf, type Geometry } from './geometry.ts';
import type { Handles } from './handles.ts';
import { libraryOf, ownsTransform, partsOf, propertiesOf, valuesOf, type Change, type Tween } from './library.ts';
import { measureMovement, readTranslate } from './movement.ts';
import type { Answers } from './reading.ts';

interface Parts {
  page: Document;
  runtime: Runtime;
  handles: Handles;
  geometry: Geometry;
}

/** What a hand can change, whether or not a tween does. */
const HANDLED = ['x', 'y', 'xPercent', 'yPercent', 'rotation', 'width', 'height'];
const USUAL_EASE = 'power1.out';

/** What the animation does to one element at this moment. */
export function layerMotionRequests({ page, runtime, handles, geometry }: Parts) {
  /** A timeline stops with its last tween; its composition goes on. */
  const clockOf = (element: Element) => {
    // The search begins at the parent, so an element that is itself a composition is timed by the
    // one around it.
    const id = element.parentElement?.closest(`[${names.compositionId}]`)?.getAttribute(names.compositionId) ?? '';
    const shown = quantizeSeekTime(runtime.state.currentTime, runtime.state.canonicalFps, runtime.duration());
    return { time: shown - runtime.stage.startOfComposition(id), timeline: runtime.registry()[id] as unknown };
  };

  return {
    'layer-motion'(handle) {
      const element = handles.element(handle);
      if (!element) return null;
      const { time, timeline } = clockOf(element);
      // A timeline of 3 seconds, shown at second 5, would itself say 3, and its last tween would
      // seem to be on; the composition's time of 5 puts it past its end.
      const tweens = (libraryOf(page)?.getTweensOf(element) ?? []).map((tween) =>
        read(
          tween,
          tween.parent === timeline ? time : (tween.parent?.time() ?? 0),
          libraryOf(page)!.parseEase(USUAL_EASE),
        ),
      );
      return {
        time,
        tweens,
        values: valuesOf(page, element, new Set([...HANDLED, ...tweens.flatMap(({ properties }) => properties)])),
        size: layoutOf(element),
        ownsTransform: ownsTransform(page, element),
      };
    },
    'path-frame'(handle) {
      const element = handles.element(handle);
      if (!element) return null;
      const way = measureMovement(element, geometry, readTranslate(getComputedStyle(element).translate));
      if (!way) return null;
      const { a, b, c, d } = way;
      const { x = 0, y = 0 } = valuesOf(page, element, ['x', 'y']);
      const middle = geometry.middleOf(element);
      // Solves middle = matrix · (x, y) + (e, f) for the offset: with a = 2, c = 0, x = 30 and a
      // middle at 400, `e` is 340.
      return { a, b, c, d, e: middle.x - a * x - c * y, f: middle.y - b * x - d * y };
    },
  } satisfies Partial<Answers>;
}

function read(tween: Tween, time: number, usualEase: unknown): LiveTween {
  const start = tween.startTime();
  const end = start + tween.totalDuration();
  // Times of the film are rounded to the millisecond on their way here.
  const isOn = time > start - 1e-3 && time < end + 1e-3;
  const clock = tween.timeline || tween;
  const share = clock.duration() > 0 ? Math.min(1, Math.max(0, clock.time() / clock.duration())) : 1;
  const changes = [...changesOf(tween)];
  // An `s` of 10 and a `c` of 40 give 10 and 50. A `_from` tween runs the other way, so its two
  // ends are swapped below.
  const [first, last] = [0, 1].map((way) => Object.fromEntries(changes.map(({ p, s, c }) => [p!, s! + way * c!])));
  // An ease given as a function has no name to tell and becomes null, unless it is the very one
  // that `parseEase` returned.
  const { ease = usualEase } = tween.vars;
  return {
    start,
    duration: tween.duration(),
    end,
    ease: typeof ease === 'string' ? ease : ease === usualEase ? USUAL_EASE : null,
    at: isOn ? share * 100 : null,
    properties: propertiesOf(tween),
    from: tween.vars.keyframes ? beginningOf(tween) : tween._from ? last! : first!,
    to: tween._from ? first! : last!,
  };
}

/** Each keyframe goes on from the one before: the first that names a value tells where it came from. */
function beginningOf(tween: Tween): Record<string, number> {
  // `Object.fromEntries` keeps the last entry of a name, so the earliest part has to come last: x
  // from 0 to 50, then from 50 to 80, gives 0.
  const parts = partsOf(tween).toReversed();
  return Object.fromEntries(parts.flatMap((part) => [...changesOf(part)].map(({ p, s }) => [p!, s!])));
}

function* changesOf({ _pt }: { _pt?: Change }): Generator<Change> {
  for (let change = _pt; change; change = change._next) {
    if (change.d?._pt) yield* changesOf(change.d);
    else if (change.p && Number.isFinite(change.s) && Number.isFinite(change.c)) yield change;
  }
}
