/*
 * Records the pointer's path over the film as the movement of what is selected. `toggleRecording`
 * runs `begin`, which checks that recording is possible, asks the preview for the thing's frame
 * and box, and then puts the finishing function into the module's `end`. A second toggle, a press
 * on the film, a lost window focus or the end of the available time calls it with true,
 * `dropRecording` with false. Meanwhile pointer moves go to the preview and into `places`, which
 * `end` hands to `animation.record`.
 */
import { showCombo } from '@vantora/kit/keys/showCombo.ts';
import { isRefusal, Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Point, Seconds } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { keysNow } from '../frame/personKeys.ts';
import type { HandPlace } from '../studio/animation/planRecording.ts';
import type { Film } from '../studio/film.ts';
import { whyImmovable } from '../studio/layers/dragVerdict.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { isInside } from './turnedBox.ts';

/** What there is no time for any more. */
const SHORTEST: Seconds = 0.1;

/** How much is recorded, in tenths of a second; null while nothing is. */
const useRecorded = create<{ tenths: number | null }>(() => ({ tenths: null }));
export const useRecordedSeconds = (): Seconds | null =>
  useRecorded(({ tenths }) => (tenths === null ? null : tenths / 10));
export const useIsRecording = (): boolean => useRecorded(({ tenths }) => tenths !== null);

/**
 * Set while a recording runs, otherwise null. True keeps the path, false drops it.
 */
let end: ((kept: boolean) => Promise<unknown>) | null = null;
/**
 * `begin` awaits several answers before it sets `end`; until then this flag keeps a second press
 * from starting another recording.
 */
let isBeginning = false;

/** Begins to record how the hand leads what is chosen on the picture; the next call ends that. */
export function toggleRecording(film: Film): void {
  if (end) return void end(true);
  if (isBeginning) return;
  isBeginning = true;
  begin(film)
    .catch((failure: unknown) => {
      if (!isRefusal(failure)) throw failure;
      film.edits.onNotice(failure.message);
    })
    .finally(() => (isBeginning = false));
}

/** Leaves the thing as it was. False: nothing was being recorded. */
export function dropRecording(): boolean {
  // Read first, because `end` sets itself to null as soon as it is called.
  const wasOn = end !== null;
  void end?.(false);
  return wasOn;
}

async function begin(film: Film): Promise<void> {
  const { animation, edits, player, saves } = film;
  player.pause();
  await film.caughtUp();
  const { stageSelection: of } = useStudio.getState();
  const link = player.link();
  if (!of || !link) throw new Refusal('Choose something on the picture, then record how it is to move.');
  const reason = edits.timelineBlockReason() ?? whyImmovable([of]);
  if (reason !== null) throw new Refusal(reason);
  const { duration, size } = player.store.getState();
  // The nearer limit counts: at 8 s of a 10 s film, with 3 s of room, 2 s can be recorded.
  const room = Math.min(duration - player.playhead.time(), await animation.roomToRecord(of));
  if (room < SHORTEST) throw new Refusal('There is no time left here. Go to where the movement is to begin.');
  const frame = await link.request('path-frame', of.handle);
  const box = (await link.request('probe', [of.handle]))?.elements[0]?.rect;
  const start = frame && box && (await link.request('gesture-begin', [of.handle], 'path-offset'));
  if (!start || start.refusal !== undefined)
    throw new Refusal(start?.refusal ?? `“${of.label}” is not in the picture at this moment.`);

  const letGo = player.hold();
  const toScript = DOMMatrix.fromMatrix(frame).inverse();
  // A matrix may shift as well as turn and scale, and a distance must not be shifted, so the
  // mapped origin is subtracted later. With a frame that doubles and shifts by 100, 0 maps to -50
  // and 20 to -40: the distance is 10.
  const origin = toScript.transformPoint({ x: 0, y: 0 });
  const places: HandPlace[] = [];
  const over = new AbortController();
  const forget = saves.beforeSettling(() => end?.(true));
  end = async (kept) => {
    // Cleared before the first await, so a second trigger, such as a blur right after a press,
    // finds nothing to end.
    end = null;
    over.abort();
    forget();
    useRecorded.setState({ tenths: null });
    await link.request('gesture-end', start.token, false);
    // A single place is no movement, so nothing is saved below two.
    const saving = kept && places.length > 1 ? animation.record(of, places) : undefined;
    letGo();
    await saving;
  };
  useRecorded.setState({ tenths: 0 });
  edits.onNotice(
    `“${of.label}” follows the pointer as soon as that is over it. Press ${showCombo(keysNow().record)} when it is where it is to stay.`,
  );

  /** Where the pointer took hold, and when. */
  let from: (Point & { at: number }) | undefined;
  const follow = (event: PointerEvent) => {
    const area = document.querySelector('[data-film-box]')?.getBoundingClientRect();
    if (!area) return;
    // Screen pixels for one film pixel: a 1920 wide film shown 960 wide gives 0.5, so 100 screen
    // pixels in is film pixel 200.
    const scale = area.width / size.width;
    const hand = { x: (event.clientX - area.left) / scale, y: (event.clientY - area.top) / scale };
    // The way to a button beside the picture is none of the thing's.
    if (!isInside(hand, { x: 0, y: 0, ...size })) return;
    event.stopPropagation(); // nothing else is pointed at
    // Nothing is recorded until the pointer enters the thing's box. That moment becomes time 0 and
    // that spot offset 0, so the thing does not jump to the pointer.
    from ??= isInside(hand, box) ? { ...hand, at: event.timeStamp } : undefined;
    if (!from) return;
    const time = (event.timeStamp - from.at) / 1000;
    if (time > room) return void end?.(true);
    const by = { x: hand.x - from.x, y: hand.y - from.y };
    const own = toScript.transformPoint(by);
    // The path is kept in the thing's own coordinates, while the preview gets the offset in film
    // pixels.
    places.push({ time, x: own.x - origin.x, y: own.y - origin.y });
    void link.requestNewest('gesture', 'gesture-move', start.token, by);
    const tenths = Math.floor(time * 10);
    // Moves come far more often than tenths change; this spares the subscribers needless updates.
    if (tenths !== useRecorded.getState().tenths) useRecorded.setState({ tenths });
  };
  // Capturing on the window lets these run before handlers deeper in the page, and the one signal
  // removes them all together.
  const options = { capture: true, signal: over.signal };
  window.addEventListener('pointermove', follow, options);
  window.addEventListener('blur', () => void end?.(true), options);
  window.addEventListener(
    'pointerdown',
    (event) => {
      if (!(event.target as Element).closest?.('[data-film-box]')) return;
      event.stopPropagation();
      event.preventDefault();
      void end?.(true);
    },
    options,
  );
}
