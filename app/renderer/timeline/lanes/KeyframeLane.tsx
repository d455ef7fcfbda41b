/*
 * Draws a clip's keyframes as diamonds, with a bar between neighbours that opens an ease editor,
 * and turns presses, drags and keys on them into edits. Positions are CSS sums of seconds and the
 * --pps variable, so a change of that variable moves everything without a render. A drag lives in
 * local state until its edit has settled, while the selection lives in the studio store and edits
 * go through the film's animation object. Keyboard travel reads the document instead of React: it
 * finds places by their data attributes and orders them by where they stand on the screen.
 */
import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { useRef, useState, type KeyboardEvent, type PointerEvent } from 'react';
import type { KeyframeMarker } from '../../studio/animation/keyframeMarkers.ts';
import { keyOf, targetOf } from '../../studio/clipKey.ts';
import { useFilm, useFilmState } from '../../studio/FilmContext.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import type { ClipLane } from '../../studio/tracks/clipLanes.ts';
import { kindOf } from '../../studio/tracks/clipKind.ts';
import { pageSize, scaleNow } from '../view/timelineGeometry.ts';
import { useClipKeyframes } from './openLanes.ts';
import { EaseEditor } from './EaseEditor.tsx';

interface KeyframeLaneProps {
  clip: TimelineElement;
  lane: Extract<ClipLane, { kind: 'keyframes' }>;
}

/**
 * The percentage counts along the clip, the result on the film's clock: a clip that starts at 2
 * and lasts 4 has its 25 percent at 3 seconds.
 */
const timeOf = ({ start, duration }: TimelineElement, { percentage }: KeyframeMarker) =>
  start + (percentage / 100) * duration;

/** A clip's keyframes of one value, and the ways between them. */
export function KeyframeLane({ clip, lane }: KeyframeLaneProps) {
  const { markers } = lane;
  // Each marker after the first also brings the way that leads to it. Markers must come in order
  // of time, since a way that would run backwards is not drawn.
  return markers.map((marker, at) => {
    const before = markers[at - 1];
    return (
      <span key={`${marker.places[0]!.animationId} ${at}`} className="contents">
        {before && <Way clip={clip} lane={lane} from={before} to={marker} />}
        <Keyframe clip={clip} lane={lane} marker={marker} />
      </span>
    );
  });
}

/** A closed clip's keyframes along its lower edge. */
export function KeyframeStrip({ clip, chosen }: { clip: TimelineElement; chosen: boolean }) {
  const lane = useClipKeyframes(({ clips }) => clips.get(keyOf(clip)));
  const isOpen = useStudio(({ expandedClipIds }) => expandedClipIds.has(keyOf(clip)));
  // The strip gives way once the clip is expanded. Both hooks have run by then, so their order
  // stays the same from render to render.
  if (!lane || isOpen) return null;
  const isLow = !['video', 'picture'].includes(kindOf(clip));
  return (
    <span
      data-keyframe-strip
      data-chosen={chosen ? '' : undefined}
      data-low={isLow ? '' : undefined}
      // Its keyframes are placed on the film's clock, as those of open lanes.
      className="pointer-events-none absolute bottom-0 z-2 h-2.5 text-film drop-shadow-[0_0_1px_rgb(0_0_0/0.8)] data-chosen:z-4 data-low:-bottom-1 data-low:text-current data-low:not-data-chosen:invisible group-hover/clip:visible!"
      style={{ left: `calc(var(--pps) * ${-clip.start} * 1px)`, width: 0 }}
    >
      {lane.markers.map((marker, at) => (
        <Keyframe key={at} clip={clip} lane={lane} marker={marker} isOnFace />
      ))}
    </span>
  );
}

const layerOf = (clip: TimelineElement) => ({ ...targetOf(clip), label: clip.label });

/** The way to a keyframe. Pressed, it says how it runs. */
function Way({ clip, lane, from, to }: KeyframeLaneProps & { from: KeyframeMarker; to: KeyframeMarker }) {
  const { animation } = useFilm();
  const refused = useFilmState((state) => state.locks.refused);
  // Others may begin where these end.
  const places = to.places.filter((place) => from.places.some(({ animationId }) => animationId === place.animationId));
  // The first shared place answers for the lock and for the ease shown when the animations differ;
  // a newly chosen ease goes to all of the shared places.
  const [place] = places;
  const [start, end] = [timeOf(clip, from), timeOf(clip, to)];
  // Without a shared animation there is no ease to set, and markers less than a millisecond apart
  // leave no way between them.
  if (!place || end - start < 0.001) return null;
  const times = `${filmTime(start)} to ${filmTime(end)}`;
  // A value that the start lacks counts as a change, so the line is faded just where nothing
  // moves.
  const isStill = Object.entries(to.properties).every(([name, value]) => from.properties[name] === value);
  // Animations that meet there may come to it each in its own way.
  const eases = new Set(places.map(({ animationId, ease }) => ease ?? lane.eases.get(animationId)!));
  const line = 'absolute inset-x-0 top-1/2 h-[1.5px] -translate-y-1/2 bg-current data-still:opacity-40';
  const span = {
    left: `calc(var(--pps) * ${start} * 1px)`,
    width: `calc(var(--pps) * ${end - start} * 1px)`,
  };
  // A refusal from the film's state comes before what fixes this one animation. Null means that
  // the way can be edited.
  const fixed =
    refused ?? (lane.fixed.has(place.animationId) ? `${clip.label} ${lane.fixed.get(place.animationId)}` : null);
  // A fixed way keeps its line and gives the reason as its title. It has no button and no
  // connector attribute, so the arrow keys pass over it.
  if (fixed !== null)
    return (
      <span className="absolute inset-y-0" style={span} title={fixed}>
        <i className={line} data-still={isStill ? '' : undefined} />
      </span>
    );
  return (
    <Popover
      aria-label={`Ease of ${lane.name}, ${times}`}
      side="top"
      trigger={
        <button
          type="button"
          aria-label={`Ease of ${lane.name}, ${times}`}
          data-keyframe-connector
          className="absolute inset-y-0 hover:text-ink"
          style={span}
          onKeyDown={(event) => {
            // Enter and Space are not taken by reachPlace, so they still press the button and open
            // the popover.
            if (!reachPlace(event, event.currentTarget)) return;
            event.preventDefault();
            event.stopPropagation();
          }}
        >
          <i className={line} data-still={isStill ? '' : undefined} />
        </button>
      }
    >
      <EaseEditor
        title={`${lane.name}, ${times}`}
        ease={eases.size === 1 ? [...eases][0]! : lane.eases.get(place.animationId)!}
        onChange={(ease) => void animation.easeTo(layerOf(clip), places, ease)}
      />
    </Popover>
  );
}

interface KeyframeProps extends KeyframeLaneProps {
  marker: KeyframeMarker;
  /** On the clip itself, whose ends are there to be pulled. */
  isOnFace?: boolean;
}

/** Pixels at either end of a clip that its edges need. */
const EDGE = 10;

function Keyframe({ clip, lane, marker, isOnFace = false }: KeyframeProps) {
  const { animation, player, edits } = useFilm();
  const refused = useFilmState((state) => state.locks.refused);
  // The lane has no part in this key: keyframes of one clip at the same percentage show as chosen
  // together, on the strip and in the lanes.
  const key = `${keyOf(clip)}:${marker.percentage}`;
  const chosen = useStudio(({ selectedKeyframes }) => selectedKeyframes.has(key));
  // The time under the hand during a drag, kept until the edit settles. Undefined lets the
  // marker's own time count.
  const [moved, setMoved] = useState<number>();
  const button = useRef<HTMLButtonElement>(null);
  // Edits are addressed by this place's animation and percentage; the marker's percentage serves
  // the position and the key.
  const place = marker.places[0]!;
  const time = moved ?? timeOf(clip, marker);
  const fixed = lane.fixed.get(place.animationId);
  // Gives a bare sum, which CSS takes only within calc() or clamp().
  const at = (moment: number, pixels = 0) => `var(--pps) * ${moment} * 1px + ${pixels}px`;
  // With 50 pixels to the second, a clip from 2 to 6 keeps its keyframes between 110 and 290
  // pixels, so one at 0 percent stands at 110 and not at 100. In a clip narrower than both edges
  // together the lower bound wins.
  const onFace = `clamp(${at(clip.start, EDGE)}, ${at(time)}, ${at(clip.start + clip.duration, -EDGE)})`;

  function choose() {
    const { select, selectKeyframes } = useStudio.getState();
    select([keyOf(clip)]);
    selectKeyframes([key], place.percentage);
    player.seek(timeOf(clip, marker));
  }

  function drag(press: PointerEvent<HTMLElement>) {
    if (press.button !== 0) return;
    press.stopPropagation();
    // Undefined until the press has become a drag, which is how the end tells a click from a move.
    let at: number | undefined;
    followPointer(press, {
      onMove({ x }) {
        // Less than three pixels is still a click. Once a drag has begun, small distances count
        // too, so a keyframe can be brought back close to where it was.
        if (at === undefined && Math.abs(x) < 3) return;
        // Leaving the time undefined makes the release of a locked keyframe end as a click, which
        // still chooses it.
        if (refused !== null || fixed !== undefined) return;
        // From 3 seconds, 25 pixels at 50 to the second lead to 3.5. The floor is the film's
        // beginning, not the clip's.
        at = Math.max(0, timeOf(clip, marker) + x / scaleNow());
        setMoved(at);
      },
      onEnd(kept) {
        // A kept click chooses and a kept drag writes; a drag that is not kept just falls back.
        // The moved time is cleared after the edit has settled, or the keyframe would jump back
        // while it runs.
        if (at === undefined && kept) choose();
        else if (at !== undefined && kept)
          void animation
            .dropKeyframe(layerOf(clip), place.animationId, place.percentage, at - (clip.parentCompositionStart ?? 0))
            .finally(() => setMoved(undefined));
        else setMoved(undefined);
        if (fixed !== undefined && at === undefined && kept) edits.onNotice(`“${clip.label}” ${fixed}`);
      },
    });
  }

  /** The arrows go to what is beside it, up and down, by pages too, to the other lanes. */
  function press(event: KeyboardEvent<HTMLElement>) {
    if (event.key === 'Enter' || event.key === ' ') choose();
    else if (event.key === 'Delete' || event.key === 'Backspace') {
      // Focus has to move first, while the button still stands among its neighbours in the
      // document.
      leaveKeyframe(button.current!);
      void animation.removeKeyframe(layerOf(clip), place.animationId, place.percentage);
    } else if (!reachPlace(event, button.current!)) return;
    // Keys that did nothing here have returned above and go on to the handlers around.
    event.preventDefault();
    event.stopPropagation();
  }

  return (
    <button
      ref={button}
      type="button"
      aria-label={`${lane.name} keyframe at ${filmTime(time)}`}
      aria-pressed={chosen}
      // The open lanes are the keyboard's way to them.
      tabIndex={isOnFace ? -1 : 0}
      data-keyframe={marker.percentage}
      className="pointer-events-auto absolute top-1/2 z-1 grid size-4 -translate-1/2 place-items-center in-data-keyframe-strip:size-2.5 in-data-keyframe-strip:[&>i]:size-1.5 in-data-low:[&>i]:size-[5px]"
      style={{ left: isOnFace ? onFace : `calc(var(--pps) * ${time} * 1px)` }}
      onPointerDown={drag}
      onKeyDown={press}
      onContextMenu={(event) => event.stopPropagation()}
    >
      <i
        className="size-2 rotate-45 rounded-[1.5px] bg-current data-chosen:bg-ink data-chosen:outline-2 data-chosen:outline-offset-1 data-chosen:outline-ink"
        data-chosen={chosen ? '' : undefined}
      />
    </button>
  );
}

const KEYFRAMES = '[data-keyframe]';
/** The ways between them are reached too. */
const PLACES = `${KEYFRAMES}, [data-keyframe-connector]`;

/**
 * Order on the screen puts each way between its two keyframes, as its middle lies between theirs.
 */
const placesIn = (lane: Element, which = PLACES) =>
  [...lane.querySelectorAll<HTMLElement>(which)].toSorted((one, other) => middleOf(one) - middleOf(other));

function middleOf(place: Element): number {
  const { left, width } = place.getBoundingClientRect();
  return left + width / 2;
}

/** To the keyframe before one that goes. The first one's place is taken by the next. */
function leaveKeyframe(from: HTMLElement): void {
  const all = placesIn(from.closest('[data-timeline-lane], [data-keyframe-strip]')!, KEYFRAMES);
  // For the first keyframe the index is -1, which finds nothing, so focus is left where it is.
  all[all.indexOf(from) - 1]?.focus();
}

/** Along a lane, and to the place of another one that is nearest in time; with the command key to the first and the last lane. */
function reachPlace({ ctrlKey, key, metaKey }: Pick<KeyboardEvent, 'ctrlKey' | 'key' | 'metaKey'>, from: HTMLElement) {
  const step = { ArrowLeft: -1, ArrowRight: 1 }[key];
  // These are indexes for at(), where -1 is the last.
  const end = { Home: 0, End: -1 }[key];
  const lane = from.closest('[data-timeline-lane], [data-keyframe-strip]')!;
  // Lanes without a keyframe are left out, so a jump up or down has somewhere to land.
  const lanes = [...document.querySelectorAll('[data-timeline-lane]')].filter((one) => one.querySelector(KEYFRAMES));
  if (step !== undefined || end !== undefined) {
    const isWhole = end !== undefined && (ctrlKey || metaKey);
    const places = placesIn((isWhole && lanes.at(end)) || lane);
    // Beyond either end there is nothing to focus, yet the key still counts as taken.
    (end === undefined ? places[places.indexOf(from) + step!] : places.at(end))?.focus();
    return true;
  }
  const at = lanes.indexOf(lane);
  const tops = lanes.map((one) => one.getBoundingClientRect().top);
  // Steps are counted in lanes; a page's size comes from where the lanes' tops are now.
  const by = { ArrowUp: -1, ArrowDown: 1, PageUp: -pageSize(tops, at, -1), PageDown: pageSize(tops, at, 1) }[key];
  // Held within the list: from the fourth of five lanes, a page of three ends at the fifth. Where
  // that is the same lane, false lets the key go on to others.
  const next = by !== undefined && lanes[Math.min(lanes.length - 1, Math.max(0, at + by))];
  if (!next || next === lane) return false;
  // Compared on the screen, which is the same as in time because lanes share one scale. Of two
  // equally near places the earlier one is taken.
  const distance = (one: HTMLElement) => Math.abs(middleOf(one) - middleOf(from));
  placesIn(next)
    .reduce((near, one) => (distance(one) < distance(near) ? one : near))
    .focus();
  return true;
}
