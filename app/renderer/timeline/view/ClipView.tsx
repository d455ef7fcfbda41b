/*
 * Draws one clip and takes the pointer and keys on it. Its place comes from the drag preview if it
 * is being dragged, else from a length that is being tried, else from the clip itself. Seconds
 * become pixels in CSS, so a zoom needs no new render for the position. Presses go to the clip
 * gestures, arrows to `reachClip`, and handles, marks and the action bar lie on top as children,
 * which must stop events that are not meant for the clip.
 */
import { ClipBody } from '@vantora/kit/pieces/ClipBody.tsx';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { memo, type KeyboardEvent, type PointerEvent } from 'react';
import { keyOf } from '../../studio/clipKey.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { useCaptionStyleName } from '../../studio/words/captionStyleNames.ts';
import { isHeard, isSound, kindOf, shownName } from '../../studio/tracks/clipKind.ts';
import { edgeAt, pressClip } from './clipGestures.ts';
import { ClipActions } from './ClipActions.tsx';
import { ClipPicture } from './ClipPicture.tsx';
import { useTriedLengths } from '../../studio/tracks/triedLengths.ts';
import { useDragPreview } from './dragPreview.ts';
import { KeyframeStrip } from '../lanes/KeyframeLane.tsx';
import { toggleLanes } from '../lanes/toggleLanes.ts';
import { FadeHandles } from './FadeHandles.tsx';
import { reachClip } from './reachClip.ts';
import { SyncBadge } from './SoundMarks.tsx';

interface ClipViewProps {
  clip: TimelineElement;
  /**
   * Puts the clip in the tab order; the others can still be focused by script.
   */
  reachable: boolean;
  /** Otherwise its row says what it is. */
  isNamed: boolean;
}

/** One clip in its lane. Its place is given in seconds; the lane's `--pps` turns them into pixels. */
export const ClipView = memo(function ClipView({ clip, isNamed, reachable }: ClipViewProps) {
  const film = useFilm();
  const key = keyOf(clip);
  const look = useCaptionStyleName(clip.captionStyle);
  const chosen = useStudio(({ selectedElementIds }) => selectedElementIds.has(key));
  // Reads this clip's entry alone, so that dragging one clip does not redraw the rest.
  const dragged = useDragPreview(({ clips }) => clips.get(key));
  const tried = useTriedLengths(({ lengths }) => lengths.get(key));
  // A drag replaces start and length together, and a tried length only the length. For a clip at 2
  // lasting 5 seconds, a tried 3 gives 2 and 3; a drag to 4 lasting 4 gives 4 and 4, whatever was
  // tried.
  const { start, duration } = dragged ?? { start: clip.start, duration: tried ?? clip.duration };
  // Measured against the stored length: the full clip then stays behind as a pale copy, so one
  // sees what is cut off. Moving or lengthening leaves no copy.
  const isTrimmed = dragged !== undefined && dragged.duration < clip.duration;

  // Writes the cursor straight to the element, as state would redraw the clip at each move of the
  // pointer.
  function showHandle(event: PointerEvent<HTMLElement>) {
    // While a button is held, a gesture may be under way, and its cursor must not change as the
    // pointer crosses an edge.
    if (event.buttons) return;
    const razor = useStudio.getState().activeTool === 'razor';
    const edge = edgeAt(event.clientX, event.currentTarget.getBoundingClientRect());
    // The razor wins over the edges, as it cuts anywhere. An empty value gives the cursor back to
    // the stylesheet.
    event.currentTarget.style.cursor = razor ? 'crosshair' : edge && !clip.timelineLocked ? 'ew-resize' : '';
  }

  function press(event: KeyboardEvent<HTMLElement>) {
    // Replaces the selection with this clip alone.
    if (event.key === 'Enter') useStudio.getState().select([key]);
    else if (!reachClip(event, clip)) return;
    // Reached for Enter and for keys that `reachClip` has used; other keys keep their normal
    // effect.
    event.preventDefault();
  }

  // Keeps very short clips visible and within reach: at 10 pixels per second, 0.1 seconds would be
  // 1px wide and are drawn with 3px.
  const place = (from: number, length: number) => ({
    left: `calc(var(--pps) * ${from} * 1px)`,
    width: `max(3px, calc(var(--pps) * ${length} * 1px))`,
  });
  return (
    <>
      {isTrimmed && (
        <div aria-hidden className="absolute inset-y-0 pr-px opacity-50" style={place(clip.start, clip.duration)}>
          <ClipBody kind={kindOf(clip)}>
            <ClipPicture clip={clip} />
          </ClipBody>
        </div>
      )}
      <div
        role="gridcell"
        aria-label={`${clip.label}, ${start.toFixed(1)} to ${(start + duration).toFixed(1)} seconds`}
        aria-selected={chosen}
        tabIndex={reachable ? 0 : -1}
        data-clip="true"
        data-timeline-focus-id={key}
        onPointerDown={(event) => pressClip(event, clip, film)}
        onPointerMove={showHandle}
        onKeyDown={press}
        onDoubleClick={() => (clip.compositionSrc ? film.enter(clip) : toggleLanes(clip))}
        // A zoom changes `--pps`, and with it the styles of all that inherit it: a clip's contents need not.
        className="group/clip absolute inset-y-0 touch-none *:data-clip-kind:[--pps:0] rounded-clip pr-px data-dragged:z-3 data-dragged:opacity-90"
        data-dragged={dragged ? '' : undefined}
        style={{
          ...place(start, duration),
          ...(dragged?.lift !== undefined && { transform: `translateY(${dragged.lift}px)` }),
        }}
      >
        <ClipBody
          kind={kindOf(clip)}
          name={!isNamed ? undefined : look === undefined ? nameOn(clip) : `${look}: ${nameOn(clip)}`}
          chosen={chosen}
          hidden={clip.hidden}
          locked={clip.timelineLocked}
        >
          <span
            className="absolute inset-0"
            style={dragged?.slipped ? { translate: `${dragged.slipped}px` } : undefined}
          >
            <ClipPicture clip={clip} />
          </span>
        </ClipBody>
        <KeyframeStrip clip={clip} chosen={chosen} />
        <SyncBadge clip={clip} />
        {isHeard(clip) && <FadeHandles clip={clip} duration={duration} chosen={chosen} />}
        {!dragged && (kindOf(clip) === 'video' || kindOf(clip) === 'picture') && <ClipActions clip={clip} />}
      </div>
    </>
  );
});

/** A sound's wave has the whole clip, and its row's name says what it is. */
const nameOn = (clip: TimelineElement) => (isSound(clip) ? undefined : shownName(clip));
