/*
 * Draws the fades of a clip and lets them be changed by pointer or keys. A drag keeps its value in
 * a draft, which replaces the stored fade in the picture, and writes it live to the element so
 * that it can be heard at once. On release the live value is taken back and the last one is saved.
 * Both fades share the clip's length, so each limits the other. Handles and shade are placed in
 * shares of that length and need no pixel width to render.
 */
import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useState, type KeyboardEvent, type PointerEvent } from 'react';
import { useFilm, useFilmState } from '../../studio/FilmContext.ts';
import { beatsOf } from '../../studio/media/clipBeats.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { nearestTarget, typeOfTarget, type SnapTarget, type SnapType } from '../../studio/tracks/snapping.ts';

type Side = 'in' | 'out';

/** Pixels: half of what the hand can take, and how near to the clip's ends a handle stands. */
const [HALF, EDGE] = [9, 8];
/**
 * One press of an arrow; with Shift it is ten times as much, a whole second.
 */
const STEP: Seconds = 0.1;

const words = { in: 'Fade in', out: 'Fade out' };
const caught: Record<SnapType, string> = { beat: 'the beat', 'clip-edge': 'a cut', playhead: 'the playhead' };
/**
 * Cuts off the noise of floating point: 0.30000000000000004 reads as 0.3.
 */
const seconds = (value: Seconds) => `${Math.round(value * 100) / 100}`;

interface FadeHandlesProps {
  clip: TimelineElement;
  /** As it is drawn: a trim that is under way changes it. */
  duration: Seconds;
  /**
   * Keeps the handles visible without a hover and lets Tab reach them.
   */
  chosen: boolean;
}

/** Where a sound has come in, and where it begins to go: on the clip's upper edge, with what is faded in shade. */
export function FadeHandles({ clip, duration, chosen }: FadeHandlesProps) {
  const film = useFilm();
  const refused = useFilmState((state) => state.locks.refused);
  // Holds one side at a time and outlives the drag until the save is done.
  const [draft, setDraft] = useState<{ side: Side; value: Seconds; snapped: SnapType | null }>();
  const { label, fadeIn = 0, fadeOut = 0 } = clip;
  // The draft covers only its own side; the other keeps the stored value.
  const values = { in: fadeIn, out: fadeOut, ...(draft && { [draft.side]: draft.value }) };
  // What the other fade leaves: with 5 seconds and a fade out of 2, the fade in may take 3. Never
  // below zero, even if a trim makes the clip shorter than the other fade.
  const most = (side: Side) => Math.max(0, duration - values[side === 'in' ? 'out' : 'in']);
  const fit = (side: Side, value: Seconds) => Math.round(Math.min(most(side), Math.max(0, value)) * 100) / 100;
  // The draft goes only when the save has ended, well or badly. Cleared earlier, the handle would
  // jump back to the old value for a moment.
  const save = (side: Side, value: Seconds) =>
    void film.edits.quickEdit.saveFade(clip, side, fit(side, value)).finally(() => setDraft(undefined));

  function drag(press: PointerEvent<HTMLElement>, side: Side) {
    if (press.button !== 0) return;
    // The handle lies inside the clip, whose own press would otherwise start to move it.
    press.stopPropagation();
    const before = values[side];
    // Pixels per second as drawn, from the width of the clip around the handle: 300px for 6
    // seconds give 50.
    const scale = press.currentTarget.parentElement!.clientWidth / duration;
    const name = `data-fade-${side}`;
    // Targets are gathered once at the press, so the playhead counts where it stood then.
    const beats = useStudio.getState().snapping ? beatsOf(film.id, clip) : [];
    const targets: SnapTarget[] = [
      { time: film.player.playhead.time(), type: 'playhead' },
      ...beats.map((time) => ({ time, type: 'beat' as const })),
    ];
    // Turns a fade's length into the film time of its inner end, in which targets are given. For a
    // clip from 10 to 15, a length of 1 is 11 at the start and 14 at the end.
    const timeAt = (value: Seconds) => (side === 'in' ? clip.start + value : clip.start + duration - value);
    // Shared by both callbacks, since the `draft` they see is the one from the render of the
    // press.
    let latest = before;
    followPointer(press, {
      onMove({ x }) {
        // Moving right lengthens the fade in and shortens the fade out. From 1 second, 25px at 50
        // pixels per second give 1.5 or 0.5.
        const wanted = before + ((side === 'in' ? 1 : -1) * x) / scale;
        const near = nearestTarget(timeAt(wanted), targets, scale);
        // Limited after the snap, so a target beyond the allowed length cannot stretch the fade
        // past it.
        latest = fit(
          side,
          near === undefined ? wanted : side === 'in' ? near - clip.start : clip.start + duration - near,
        );
        setDraft({ side, value: latest, snapped: typeOfTarget(near ?? null, targets) });
        film.edits.onSetElementAttributeLive(clip, name, String(latest));
      },
      onEnd(kept) {
        // Also runs when the drag is given up, and comes before the save so that the tried value
        // does not linger on the element.
        film.edits.onRevertElementAttributeLive(clip, name);
        // A press that ends at the old value saves nothing and so makes no edit.
        if (kept && latest !== before) save(side, latest);
        else setDraft(undefined);
      },
    });
  }

  function press(event: KeyboardEvent<HTMLElement>, side: Side) {
    // Arrows change the length, not the position: Right and Up make either fade longer.
    const step = { ArrowRight: 1, ArrowUp: 1, ArrowLeft: -1, ArrowDown: -1 }[event.key];
    if (event.key !== 'Home' && step === undefined) return;
    event.preventDefault();
    // The clip listens for the same arrows to move the focus to other clips.
    event.stopPropagation();
    // Only Home gets here without a step, and it removes the fade.
    save(side, step === undefined ? 0 : values[side] + step * STEP * (event.shiftKey ? 10 : 1));
  }

  const share = (value: Seconds) => `${(value / duration) * 100}%`;
  // The centre of each handle, kept 8px from the ends so that a fade of zero can still be grasped.
  // At 200px for 4 seconds, a fade of 1 second stands at 50px or 150px.
  const knee = {
    in: `clamp(${EDGE}px, ${share(values.in)}, 100% - ${EDGE}px)`,
    out: `clamp(${EDGE}px, 100% - ${share(values.out)}, 100% - ${EDGE}px)`,
  };
  // On a short clip each handle has its side of the place between both.
  const middle = `((${knee.in} + ${knee.out}) / 2)`;
  // Each box reaches 9px to both sides of its centre, but not past the clip or the middle. On a
  // clip of 24px without fades the centres are 8 and 16 and the middle 12, so the boxes take 0 to
  // 12 and 12 to 24 and do not overlap.
  const boxes = {
    in: { left: `max(0px, ${knee.in} - ${HALF}px)`, right: `calc(100% - min(${knee.in} + ${HALF}px, ${middle}))` },
    out: { left: `max(${knee.out} - ${HALF}px, ${middle})`, right: `max(0px, 100% - ${knee.out} - ${HALF}px)` },
  };
  return (
    <>
      <FadeShape values={values} duration={duration} />
      {refused === null &&
        !clip.timelineLocked &&
        (['in', 'out'] as const).map((side) => (
          <span
            key={side}
            role="slider"
            tabIndex={chosen ? 0 : -1}
            aria-label={`${words[side]}, ${label}`}
            aria-valuemin={0}
            aria-valuemax={most(side)}
            aria-valuenow={values[side]}
            aria-valuetext={`${seconds(values[side])}s`}
            title={`${words[side]} ${seconds(values[side])} s${draft?.side === side && draft.snapped ? `, snapped to ${caught[draft.snapped]}` : ''}`}
            data-dragging={draft?.side === side ? '' : undefined}
            data-chosen={chosen ? '' : undefined}
            className="group/fade absolute -top-1.5 z-3 h-3.5 cursor-ew-resize touch-none opacity-0 group-hover/clip:opacity-100 data-chosen:opacity-100 data-dragging:opacity-100"
            style={boxes[side]}
            onPointerDown={(event) => drag(event, side)}
            onDoubleClick={(event) => {
              // A double click on the clip itself would open its scene or its lanes.
              event.stopPropagation();
              save(side, 0);
            }}
            onClick={(event) => event.stopPropagation()}
            onKeyDown={(event) => press(event, side)}
          >
            <i className="pointer-events-none absolute top-0.5 left-1/2 size-2.5 -translate-x-1/2 rounded-full bg-ground inset-ring-[1.5px] inset-ring-clip-handle" />
          </span>
        ))}
    </>
  );
}

/**
 * Works in a box of 1 by 1 that is stretched over the clip, with 0 at the top. The wedge is the
 * part above the ramp, which is shaded.
 */
function FadeShape({ values, duration }: { values: Record<Side, Seconds>; duration: Seconds }) {
  // With 4 seconds and fades of 1, the ramps meet the upper edge at 0.25 and 0.75.
  const [enter, leave] = [values.in / duration, 1 - values.out / duration];
  // A side without a fade adds no ramp, or its line would stand upright at the clip's end.
  const ramps = [
    ...(values.in > 0 ? [{ wedge: `0,0 ${enter},0 0,1`, line: `M0 1L${enter} 0` }] : []),
    ...(values.out > 0 ? [{ wedge: `1,0 ${leave},0 1,1`, line: `M${leave} 0L1 1` }] : []),
  ];
  if (ramps.length === 0) return null;
  return (
    <svg
      viewBox="0 0 1 1"
      preserveAspectRatio="none"
      aria-hidden
      className="pointer-events-none absolute inset-0 z-2 size-full rounded-clip"
    >
      {ramps.map(({ wedge, line }) => (
        <g key={line}>
          <polygon points={wedge} className="fill-(--timeline-fade-shade) opacity-35" />
          <path
            d={line}
            className="fill-none stroke-clip-handle opacity-55"
            strokeDasharray="2 3"
            vectorEffect="non-scaling-stroke"
          />
        </g>
      ))}
    </svg>
  );
}
