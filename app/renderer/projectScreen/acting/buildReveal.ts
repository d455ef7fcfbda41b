import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { reducedMotion } from '../../frame/motionPreference.ts';
import { flyGuide } from '../../guide/flight.ts';
import { forFrames } from '../../guide/frames.ts';
import { claimGuide } from '../../guide/guideHand.ts';
import { springCurve } from '../../guide/spring.ts';
import { useFirstVideo } from '../../studio/buildState.ts';
import { diffClips } from '../../studio/clipDifferences.ts';
import { keyOf } from '../../studio/clipKey.ts';
import type { Film } from '../../studio/film.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { clipElement, clipSelector, restPoint } from '../../timeline/flights/clipFlight.ts';
import { followClips } from '../../timeline/flights/followClips.ts';
import { timelineViewport } from '../../timeline/view/timelineGeometry.ts';
import { homeOfGuide } from './homeOfGuide.ts';
import { onPersonBusy } from './personBusy.ts';

/** With more than these still to come, they come quickly, and Zibbo leaves them alone. */
const MANY = 4;
/** Milliseconds between two clips. */
const PACE = { calm: 240, quick: 70 };
const HASTE = 1.6;
/** Of the same bounce, the quick one in less time. */
const springs = { calm: springCurve(420, 22), quick: springCurve(420 * HASTE ** 2, 22 * HASTE) };
/** Seconds. */
const ROUNDING = 0.01;

/** Clips that the person has seen, by project: what was there when a film is opened again never comes in anew. */
const seenIn = new Map<string, Set<string>>();

/**
 * While a film is being made, its clips come onto the timeline one by one, the sounds last. Those still to come are there
 * and hidden; whatever ends the show, all of them are seen. Returns its stop.
 */
export function revealBuild({ id, player, store }: Film): () => void {
  const seen = seenIn.get(id) ?? new Set();
  seenIn.set(id, seen);
  const held = document.head.appendChild(document.createElement('style'));
  let queue: TimelineElement[] = [];
  let show: AbortController | undefined;
  /** An agent has begun with nothing: the whole film is its own. */
  let isNewFilm = false;
  let isOpened = false;

  /** What is still to come; sounds of the whole film wait for the last scene. */
  function waits({ domId, duration, id: own, tag }: TimelineElement): boolean {
    const pending = useFirstVideo.getState().status?.pendingIds ?? [];
    const isSoundtrack = tag === 'audio' && duration >= player.store.getState().duration - ROUNDING;
    return pending.includes(domId ?? own) || (isSoundtrack && pending.length > 0);
  }
  function hold() {
    const waiting = useStudio.getState().elements.filter(waits);
    const keys = [...waiting, ...queue].map((clip) => clipSelector(keyOf(clip)));
    held.textContent = keys.length > 0 ? `:is(${keys.join()}) { visibility: hidden }` : '';
  }

  function update() {
    const { elements, timelineReady } = useStudio.getState();
    if (!timelineReady) return;
    const isBuilding = useFirstVideo.getState().phase === 'building' || isNewFilm;
    const fresh = elements.filter((clip) => !seen.has(keyOf(clip)) && !waits(clip));
    for (const clip of fresh) seen.add(keyOf(clip));
    if (isOpened && isBuilding && !reducedMotion() && !document.hidden) queue.push(...fresh);
    isOpened = true;
    // What a run wrote last is often told after its end.
    if (fresh.length > 0 && !store.getState().atWork) isNewFilm = false;
    hold();
    if (queue.length > 0 && !show) void reveal();
  }

  async function reveal() {
    const over = new AbortController();
    const { signal } = over;
    show = over;
    const stopWatching = onPersonBusy(player, () => over.abort());
    const follow = followClips(player.store.getState().duration, signal);
    const guide = claimGuide(homeOfGuide());
    while (queue.length > 0 && !signal.aborted) {
      queue.sort(
        (one, other) => Number(one.tag === 'audio') - Number(other.tag === 'audio') || one.start - other.start,
      );
      const clip = queue[0]!;
      const isCalm = queue.length <= MANY;
      if (isCalm) await follow.show([clip]);
      const element = clipElement(keyOf(clip));
      if (element && isCalm) {
        await flyGuide(guide, () => restPoint(element.parentElement!, clip), signal);
        guide.say(diffClips([], [clip])[0]!.caption);
      }
      queue.shift();
      hold();
      element?.animate(
        [
          { opacity: 0, transform: 'translateY(-38px) scale(0.4, 0.6)' },
          { opacity: 1, transform: 'none' },
        ],
        isCalm ? springs.calm : springs.quick,
      );
      await forFrames(isCalm ? PACE.calm : PACE.quick, signal, () => {});
    }
    queue = [];
    hold();
    guide.release();
    stopWatching();
    void follow.end(timelineViewport()?.matches(':hover') ?? false);
    show = undefined;
  }

  const stops = [
    store.subscribe((now, before) => {
      if (now.atWork && !before.atWork) isNewFilm = useStudio.getState().elements.length === 0;
    }),
    useStudio.subscribe((now, before) => {
      if (now.elements !== before.elements || now.timelineReady !== before.timelineReady) update();
    }),
    useFirstVideo.subscribe(update),
  ];
  return () => {
    for (const stop of stops) stop();
    show?.abort();
    held.remove();
  };
}
