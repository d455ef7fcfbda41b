/*
 * Lays out the whole timeline: a ruler, the rows with their lanes, the playhead and the menu, in
 * one scrolling viewport. Clips, folded groups and open lanes go through layOutTracks, and the
 * resulting rows and geometry are shared by all that is drawn over them. Pointer events on the
 * viewport become cuts, marquees or seeks, and a right-click chooses a clip before its menu opens.
 * Until the store says the timeline is ready, the content is laid out but invisible beneath
 * placeholder bars; a ready timeline without clips shows an invitation instead.
 */
import { EmptyPlace } from '@vantora/kit/pieces/EmptyPlace.tsx';
import { useSurfaceVisit } from '@vantora/kit/surfaces/useSurfaceVisit.ts';
import { Fragment, useEffect, useRef, useState, type MouseEvent, type PointerEvent } from 'react';
import { openVisit } from '../../frame/surfaceVisits.ts';
import { keyOf } from '../../studio/clipKey.ts';
import { useFilm, useFilmState, usePlayer } from '../../studio/FilmContext.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { toolOverTimeline } from '../../studio/store/toolsSlice.ts';
import { useCast } from '../../studio/tracks/cast.ts';
import { layOutTracks, ROW_GAP } from '../../studio/tracks/rowGeometry.ts';
import { seesWhole, TAIL, useScale } from '../../studio/tracks/timelineScale.ts';
import { useEnvelopeKeys } from '../lanes/useEnvelopeKeys.ts';
import { useLaneReader, useOpenLanes } from '../lanes/openLanes.ts';
import { useAutoExpand } from '../lanes/useAutoExpand.ts';
import { RowLanes } from '../lanes/RowLanes.tsx';
import { ImportFilesButton } from '../dock/ImportFilesButton.tsx';
import { GenerateMedia } from '../making/GenerateMedia.tsx';
import { MakingSlots } from '../making/MakingSlots.tsx';
import { PieceSlot } from '../making/PieceSlot.tsx';
import { TimelinePointing } from '../pointing/TimelinePointing.tsx';
import { ChangeLoop } from './ChangeLoop.tsx';
import { ClipMenu, type TimelinePlace } from './ClipMenu.tsx';
import { snappedTimeAt } from './clipGestures.ts';
import { DragMarks } from './DragMarks.tsx';
import { endDrag, showDrag } from './dragPreview.ts';
import { GroupHead } from './GroupHead.tsx';
import { Lane } from './Lane.tsx';
import { beginMarquee } from './marquee.ts';
import { PlayheadLine } from './PlayheadLine.tsx';
import { Ruler } from './Ruler.tsx';
import { rowAt, timeAt } from './timelineGeometry.ts';
import { useDrawnTime } from './useDrawnTime.ts';
import { useScrollReport } from './useScrollReport.ts';
import { useShiftMark } from './useShiftMark.ts';
import { useTimelineDrop } from './useTimelineDrop.ts';
import { useTimelineFocus } from './useTimelineFocus.ts';
import { useTimelineWheel } from './useTimelineWheel.ts';

/**
 * Pixels for the column of row headers: 98 in a window narrower than 1240 px, otherwise 118. It is
 * measured on each render, and the same number goes into the CSS variable, the data attributes and
 * the hooks, which have to agree about where time 0 lies.
 */
const headerWidth = () => (window.matchMedia('(width < 1240px)').matches ? 98 : 118);

/** A menu speaks of what is chosen, so what lies under the pointer is chosen first. */
function chooseUnder({ target }: MouseEvent) {
  // The pointer may be on something deep inside a clip, so the search climbs to the element marked
  // data-clip. It stays undefined over empty ground.
  const key = (target as Element).closest<HTMLElement>('[data-clip]')?.dataset.timelineFocusId;
  const { selectedElementIds, select } = useStudio.getState();
  // Empty ground clears the choice. A clip that is already among several chosen ones keeps them
  // all and becomes the leading one, so the menu can act on the group; any other clip is chosen
  // alone.
  if (key === undefined) select([]);
  else select(selectedElementIds.has(key) ? selectedElementIds : [key], key);
}

/**
 * The order matters: an empty scene says so even while the agent is at work.
 */
function emptyWords(inScene: boolean, atWork: boolean) {
  if (inScene) return { title: 'No clips in this scene', children: 'All of it is there from start to end.' };
  if (atWork) return { title: 'Clips appear here', children: 'The agent is making the first ones.' };
  return { title: 'Nothing on the timeline yet', children: 'Drop media here, or ask the agent for a first scene.' };
}

/** Until the film has told its clips and its length, a ruler would only guess. */
function RowsToCome() {
  // The heights serve as React keys too, so each bar needs a different one.
  return (
    <div aria-hidden className="absolute top-6 right-0 left-(--headers) flex animate-late flex-col gap-[3px]">
      {['h-[26px]', 'h-[50px]', 'h-8'].map((height) => (
        <i key={height} className={`rounded-clip bg-sunk ${height}`} />
      ))}
    </div>
  );
}

export function TrackView() {
  const film = useFilm();
  const viewport = useRef<HTMLDivElement>(null);
  const elements = useStudio((studio) => studio.elements);
  const ready = useStudio((studio) => studio.timelineReady);
  const razor = useStudio((studio) => studio.activeTool === 'razor');
  const selected = useStudio((studio) => studio.selectedElementId);
  const inScene = useFilmState((state) => state.scene !== null);
  // While drawing, the ruler's strip lets the pointer through to what lies beneath it. Inside a
  // scene this stays off.
  const draws = useStudio((studio) => toolOverTimeline(studio) === 'draw') && !inScene;
  const locked = useFilmState(({ locks }) => locks.timelineLocked);
  const atWork = useFilmState((state) => state.atWork || state.arriving);
  const duration = usePlayer((player) => player.duration);
  // When the whole film fits the view, the content is 100% wide and sideways scrolling is off;
  // otherwise its width grows with the scale and leaves a tail after the film's end.
  const isWhole = useScale((scale) => seesWhole(scale, duration));
  const folded = useStudio((studio) => studio.collapsedGroupIds);
  const headers = headerWidth();
  const open = useOpenLanes(({ lanes }) => lanes);
  // The result is dropped on purpose: the call subscribes the view to the cast, so a change there
  // renders it and lays the rows out again.
  useCast();
  const layout = layOutTracks(elements, folded, open);
  const { rows, groups, lanes, geometry } = layout;
  // The stretch of time being drawn, and its scale. Ruler and lanes take the same values, so they
  // stay in step.
  const drawn = useDrawnTime(viewport, headers);
  // What was chosen may have gone with an undo.
  const entry = elements.find((clip) => keyOf(clip) === selected) ?? elements[0];
  // A single key for all lanes: the chosen clip's, else the first clip's, and undefined when there
  // are no clips.
  const reachable = entry && keyOf(entry);
  const drop = useTimelineDrop();
  useTimelineWheel(viewport, headers);
  useTimelineFocus(viewport, headers);
  useShiftMark(viewport);
  useLaneReader();
  useAutoExpand();
  useEnvelopeKeys();
  useScrollReport(viewport);
  const outcome = elements.length > 0 ? 'content' : 'empty';
  const visit = useSurfaceVisit({ open: openVisit, surface: 'timeline', ready, outcome });
  // The visit is handed the viewport once it is mounted, and null when the view goes or the visit
  // function changes.
  useEffect(() => {
    visit(viewport.current);
    return () => visit(null);
  }, [visit]);
  const [place, setPlace] = useState<TimelinePlace>();
  const openMenu = (event: MouseEvent) => {
    chooseUnder(event);
    // rowAt gives a fraction within the row, so 2.7 means track 2.
    setPlace({ track: Math.floor(rowAt(event)), time: timeAt(event) });
  };
  // The line of a cut goes with the razor.
  useEffect(() => (razor ? endDrag : undefined), [razor]);
  // The clip under the pointer is passed along so that its own ends don't attract the cut; over
  // empty ground with Shift, the ends of all clips count.
  const showCut = (event: PointerEvent<HTMLElement>) => {
    const clip = (event.target as Element).closest<HTMLElement>('[data-clip]')?.dataset.timelineFocusId;
    // With Shift every clip below the line is cut, so it needs none under it.
    if (clip === undefined && !event.shiftKey) endDrag();
    else showDrag({ snapTime: snappedTimeAt(event, film, clip) });
  };
  // A Shift press with the razor on empty ground cuts everything at that time. Over a clip
  // pressClip does this itself, so such presses are left out here or the film would be cut twice.
  // Other presses go to the marquee, whose seek is capped at the duration because the content runs
  // past the end: in a film of 10 s, a press at 10.8 s seeks to 10.
  const press = (event: PointerEvent<HTMLDivElement>) => {
    const isHandled = (event.target as Element).closest('[data-clip], [data-timeline-lanes], [role="rowheader"]');
    if (razor && event.shiftKey && event.button === 0 && !isHandled)
      void film.edits.onSplitAll(snappedTimeAt(event, film));
    else beginMarquee(event, (time) => film.player.seek(Math.min(time, duration)));
  };

  // A double-click leaves an open scene if the timeline isn't locked and the press met no clip,
  // button or sticky part.
  return (
    <div
      {...drop}
      ref={viewport}
      aria-label="Timeline track view"
      role="grid"
      tabIndex={-1}
      data-timeline-scroll-viewport
      data-timeline-auto-scroll-left-inset={headers}
      data-timeline-content-origin={headers}
      data-timeline-element-count={elements.length}
      className="@container-size relative mb-2 min-h-0 flex-1 touch-pan-x touch-pan-y overflow-x-auto overflow-y-auto outline-none data-fit:overflow-x-hidden data-razor:cursor-crosshair data-shift-held:cursor-crosshair"
      data-fit={isWhole ? '' : undefined}
      data-razor={razor ? '' : undefined}
      style={{ '--headers': `${headers}px` } as object}
      onPointerMove={razor ? showCut : undefined}
      onPointerLeave={razor ? endDrag : undefined}
      onPointerDown={press}
      onDoubleClick={({ target }) =>
        inScene && !locked && !(target as Element).closest('[data-clip], button, .sticky') && film.leave()
      }
    >
      <div
        // A view of the whole film has nowhere to scroll to, wherever a clip is dragged.
        className={`relative min-h-full in-data-fit:overflow-x-clip ${ready ? '' : 'invisible'}`}
        style={{
          width: isWhole ? '100%' : `max(100%, calc(var(--headers) + var(--pps) * ${duration * (1 + TAIL)} * 1px))`,
        }}
      >
        {/* A line may begin above the rows: the pen's surface reaches below it. */}
        <div className={`sticky top-0 z-6 mb-[3px] flex bg-ground ${draws ? 'pointer-events-none' : ''}`}>
          <div className="sticky left-0 z-1 w-(--headers) flex-none bg-ground" />
          <Ruler {...drawn} />
        </div>
        <ClipMenu
          place={place}
          trigger={
            // Below the last row there is room for a new one.
            <div className="relative pb-5" data-timeline-rows onContextMenu={openMenu}>
              {rows.map((row) => {
                // A group's head stands above its first row. It is drawn outside the height check
                // below, so it remains when that row has height 0.
                const head = groups.find((group) => group.rows[0] === row.index);
                const height = geometry.getRowHeight(row.index);
                // The key leaves out the row's index, so a row that moves down because another
                // came in above it keeps its mounted lane and state.
                return (
                  <Fragment key={`${row.sound} ${row.authored} ${row.floor}`}>
                    {head && <GroupHead group={head} folded={folded.has(head.id)} />}
                    {height > 0 && (
                      <div style={{ marginBottom: ROW_GAP }}>
                        <Lane row={row} height={height} reachable={reachable} from={drawn.from} to={drawn.to} />
                        <RowLanes row={row.index} lanes={lanes[row.index]!} />
                      </div>
                    )}
                  </Fragment>
                );
              })}
              <MakingSlots layout={layout} />
              <PieceSlot layout={layout} />
              <DragMarks geometry={geometry} />
              <TimelinePointing layout={layout} scale={drawn.scale} />
            </div>
          }
        />
        <ChangeLoop />
        <PlayheadLine headers={headers} />
      </div>
      {!ready && <RowsToCome />}
      {ready && elements.length === 0 && (
        <EmptyPlace
          {...emptyWords(inScene, atWork)}
          actions={
            !inScene &&
            !atWork && (
              <>
                <ImportFilesButton />
                <GenerateMedia />
              </>
            )
          }
          className="absolute inset-x-0 top-12 bottom-2"
        />
      )}
    </div>
  );
}
