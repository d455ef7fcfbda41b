import { GENERATED_SCRIPT_ATTR, PAGE_GLOBALS, SCENE_CALLBACK_ERROR_PREFIX } from '../marks.ts';
import { timelineSeconds, type TimelineLike } from './frameAdapter.ts';
import { createHeldUpdates } from './heldUpdates.ts';

export type TimelineRegistry = Record<string, TimelineLike | undefined>;

interface Parts {
  registry: () => TimelineRegistry;
  /** Where on the film's clock the composition with this id begins. */
  startOf: (compositionId: string) => number;
  report: (message: string, failure: unknown) => void;
}

interface Driven {
  id: string;
  timeline: TimelineLike;
  start: number;
  seconds: number;
}

/** Drives every registered timeline on its own composition's clock. */
export function createTimelines({ registry, startOf, report }: Parts) {
  let driven: Driven[] = [];
  const begun = new WeakSet<TimelineLike>();
  let known: [string, TimelineLike | undefined][] = [];
  const updates = createHeldUpdates();

  const changed = () => {
    const entries = Object.entries(registry());
    if (
      entries.length === known.length &&
      entries.every(([id, timeline], at) => known[at]![0] === id && known[at]![1] === timeline)
    ) {
      return false;
    }
    known = entries;
    return true;
  };

  /**
   * A new timeline that is sent to its start does nothing, since it is there: what is set or drawn by callbacks at second 0
   * would be missing until it has been somewhere else.
   */
  const wake = (timeline: TimelineLike) => {
    begun.add(timeline);
    // Keyframes that end before their tween does are shown too early by the first seek, unless their length was asked for.
    for (const part of timeline.getChildren?.() ?? []) part.timeline?.duration?.();
    const seek = () => timeline.seek(Math.min(1e-4, timelineSeconds(timeline)), false);
    updates.hold(() => silently(seek), silently);
    updates.release();
  };

  return {
    /** Whether timelines have come, gone or been replaced since the last call. */
    changed,
    resolve() {
      const all = new Set(known.map(([, timeline]) => timeline));
      driven = [];
      for (const [id, timeline] of known) {
        // A timeline that the composition itself put into another one is moved by that one.
        if (typeof timeline?.seek !== 'function' || isInside(timeline, all)) continue;
        timeline.pause?.();
        for (const { vars } of [timeline, ...(timeline.getChildren?.() ?? [])]) updates.take(vars);
        if (!begun.has(timeline)) wake(timeline);
        driven.push({ id, timeline, start: startOf(id), seconds: timelineSeconds(timeline) });
      }
    },
    /** A script of the film is still to register the first one. */
    areAwaited: (page: Document) =>
      known.length === 0 &&
      [...page.scripts].some(
        (script) => !script.hasAttribute(GENERATED_SCRIPT_ATTR) && script.text.includes(PAGE_GLOBALS.timelines),
      ),
    /** Whatever the timelines move at some time. */
    targets(): Set<unknown> {
      const parts = driven.flatMap(({ timeline }) => timeline.getChildren?.() ?? []);
      return new Set(parts.flatMap((part) => part.targets?.() ?? []));
    },
    /** `quietly`: without the film's own callbacks. */
    seek(time: number, quietly = false) {
      for (const { id, timeline, start, seconds } of driven) {
        const at = Math.min(Math.max(0, time - start), seconds);
        const attempt = (work: () => unknown) => {
          try {
            work();
            return true;
          } catch (failure) {
            report(`${SCENE_CALLBACK_ERROR_PREFIX} ${id}`, failure);
            return false;
          }
        };
        const isDone = updates.hold(() => attempt(() => timeline.seek(at, quietly)), attempt);
        if (!isDone) silently(() => timeline.seek(at, true)); // the callback failed, the picture need not
      }
      updates.release();
    },
  };
}

function isInside(timeline: TimelineLike, all: Set<unknown>): boolean {
  let parent = timeline.parent as TimelineLike | undefined;
  for (let depth = 0; parent && depth < 20; depth += 1) {
    if (all.has(parent)) return true;
    parent = parent.parent as TimelineLike | undefined;
  }
  return false;
}

function silently(work: () => unknown) {
  try {
    work();
  } catch {
    // Reported already.
  }
}
