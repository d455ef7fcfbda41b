/*
 * Lays comments over the picture and takes presses on it. While the comment or draw tool is in
 * hand, a surface turns the pointer's path into a point or a stroke in film pixels and passes it
 * to `commentAtPoint` or `addStroke`. What is being written is read from the film's draft store,
 * and earlier marks come and go with the playhead. Two pixel systems meet here: pins and outlines
 * are multiplied by `scale` to be placed, while `DrawnLines` takes film pixels as they are.
 */
import { CommentPin } from '@vantora/kit/pieces/CommentPin.tsx';
import type { Points } from '@vantora/studio-contracts/stage/stageMark.ts';
import type { Box, Point, Size } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef, useState, type PointerEvent } from 'react';
import { useStore } from 'zustand';
import { useWidth } from '../frame/useWidth.ts';
import { useFilm, useFilmState, usePlayer } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { CommentBox } from './CommentBox.tsx';
import { commentDraftOf } from '../composer/comments/commentDraft.ts';
import type { CommentMark } from '../composer/comments/commentMarks.ts';
import { useComments } from '../composer/comments/commentThreads.ts';
import type { PenStroke } from '../composer/comments/penStroke.ts';
import { CommentBurst } from './CommentBurst.tsx';
import { DrawnLines } from './DrawnLines.tsx';
import { drawLine, type DrawnLine } from './pen/drawLine.ts';
import { guideFollowsPen, guideReactsToStroke, letGoOfPen } from './pen/guidePen.ts';
import { usePen } from './pen/usePen.ts';
import { addStroke, commentAtPoint, fillsFilm, holdFilm } from './pointAt.ts';
import { MarkGroup } from './MarkGroup.tsx';
import { useCommentMarks } from './useCommentMarks.ts';
import { useLeaving } from './useLeaving.ts';

/** Screen pixels: a hand that moves less has pressed. */
const THRESHOLD = 4;
/** A comment shows on the picture that it is about, and shortly before and after. */
const NEAR = 0.4;

/** What the person points at and draws on the picture, and what they have said there before. */
export function CommentLayer() {
  const film = useFilm();
  const area = useRef<HTMLDivElement>(null);
  const width = useWidth(area);
  const size = usePlayer((player) => player.size);
  // Screen pixels to one film pixel. A layer 960 wide over a film 1920 wide gives 0.5, so film x
  // 400 stands at 200 on screen.
  const scale = width / size.width;
  const tool = useStudio(({ previewTool }) => previewTool);
  const draft = useStore(commentDraftOf(film.path), (state) => state.draft);
  const inScene = useFilmState(({ scene }) => scene !== null);
  const near = useLeaving(useMarksNearby());
  const [line, setLine] = useState<PenStroke | null>(null);
  const [burst, setBurst] = useState<Point | null>(null);
  const [hovered, hover] = useThingUnder();
  const points = tool !== 'select';
  // `letGoOfPen` is handed back as the cleanup: it runs when the tool changes or the layer goes,
  // not when either arrives.
  useEffect(() => letGoOfPen, [tool]);

  function press(event: PointerEvent<HTMLDivElement>) {
    if (event.button !== 0) return;
    holdFilm(film);
    // The corner, ink and tip are read once, at the press, and hold for the whole stroke.
    const { left, top } = event.currentTarget.getBoundingClientRect();
    const { ink, tip } = usePen.getState();
    // From window to film pixels: x 300 with the layer's left at 100 and a scale of 0.5 becomes
    // 400. The widths pass unchanged.
    const onFilm = ({ points, widths }: DrawnLine): PenStroke => ({
      points: points.map(([x, y]) => [(x - left) / scale, (y - top) / scale]),
      widths,
      ink,
      tip,
    });
    const isPen = tool === 'draw';
    // With the pen, even a still press is a drawing. With the comment tool one point farther than
    // 4 pixels from the press is enough, wherever the hand ends: 3 across and 2 down is about 3.6,
    // still a press; 3 and 4 is 5, a line.
    const isDrawn = ({ points }: DrawnLine) =>
      isPen || points.some(([x, y]) => Math.hypot(x - event.clientX, y - event.clientY) > THRESHOLD);
    drawLine(event, {
      draw(drawn) {
        setLine(isDrawn(drawn) ? onFilm(drawn) : null);
        // The guide gets window pixels, not film pixels.
        const [x, y] = drawn.points.at(-1)!;
        if (isPen) guideFollowsPen({ x, y }, true);
      },
      onEnd(drawn, shape) {
        setLine(null);
        guideReactsToStroke(shape, drawn !== null);
        // Null leaves nothing to keep, but the line under the hand is already cleared and the
        // guide told by then.
        if (!drawn) return;
        const stroke = onFilm(drawn);
        if (!isDrawn(drawn)) return void commentAtPoint(film, stroke.points[0]!);
        const loop = shape.kind === 'loop';
        // The burst stands in the layer's own screen pixels, so the corner is taken off but
        // nothing is divided by `scale`. Its key is made of the coordinates: a loop with another
        // middle mounts a new burst and plays again.
        if (loop) setBurst({ x: shape.middle.x - left, y: shape.middle.y - top });
        void addStroke(film, { ...stroke, ...(loop && { loop }) });
      },
    });
  }

  return (
    <div ref={area} data-comment-layer className="pointer-events-none absolute inset-0 z-2">
      {points && (
        <div
          data-comment-surface={tool}
          className="pointer-events-auto absolute inset-0 cursor-crosshair touch-none"
          onPointerDown={press}
          onPointerMove={(event) => {
            const { left, top } = event.currentTarget.getBoundingClientRect();
            // Only the comment tool asks what lies under the pointer, and only with no button
            // down. Any other move sends null, which also drops an answer still on its way.
            const isFree = tool === 'comment' && event.buttons === 0;
            hover(isFree ? [(event.clientX - left) / scale, (event.clientY - top) / scale] : null);
            if (tool === 'draw' && event.buttons === 0) guideFollowsPen({ x: event.clientX, y: event.clientY }, false);
          }}
          onPointerLeave={() => {
            hover(null);
            letGoOfPen();
          }}
        />
      )}
      {points && hovered && <Outline box={hovered} film={size} scale={scale} />}
      {draft?.element?.box && draft.strokes.length === 0 && (
        <Outline box={draft.element.box} film={size} scale={scale} />
      )}
      {!inScene &&
        near.map((mark) => {
          // A mark may have strokes, a point or both, and each is drawn by itself. The card opens
          // towards the roomier half: on a film 1080 high, a point at y 200 is above 540 and opens
          // below.
          const { key, leaving, point, status, strokes } = mark;
          return (
            <div key={key}>
              {strokes.length > 0 && (
                <DrawnLines film={size} strokes={strokes} quiet={status !== 'in_progress'} leaving={leaving} />
              )}
              {point && (
                <MarkGroup
                  marks={[mark]}
                  place="picture"
                  shape="large"
                  // The same comment stands on the bar, where the keys reach it.
                  tabIndex={-1}
                  side={point[1] < size.height / 2 ? 'bottom' : 'top'}
                  className="pointer-events-auto -translate-y-full"
                  style={{ left: point[0] * scale, top: point[1] * scale }}
                />
              )}
            </div>
          );
        })}
      {draft && draft.strokes.length > 0 && (
        <div data-held-strokes className="absolute inset-0">
          {draft.strokes.map((stroke, place) => (
            <div key={place} data-held-stroke>
              <DrawnLines film={size} strokes={[stroke]} />
            </div>
          ))}
        </div>
      )}
      {line && <DrawnLines film={size} strokes={[line]} />}
      {burst && <CommentBurst key={`${burst.x} ${burst.y}`} {...burst} />}
      {draft?.point && draft.strokes.length === 0 && <DraftPin key={draft.id} at={draft.point} scale={scale} />}
      {draft && width > 0 && <CommentBox key={`box ${draft.id}`} draft={draft} scale={scale} />}
    </div>
  );
}

/** Of a thing that reaches beyond the picture, the part that is on it. */
function Outline({ box, film, scale }: { box: Box; film: Size; scale: number }) {
  // Both edges are cut to the film before the size is taken from them. With a scale of 0.5, a box
  // at x -20 and 100 wide starts at 0 and ends at film x 80, so it is 40 wide on screen, not 50.
  const [left, top] = [Math.max(0, box.x) * scale, Math.max(0, box.y) * scale];
  const width = Math.min(film.width, box.x + box.width) * scale - left;
  const height = Math.min(film.height, box.y + box.height) * scale - top;
  return (
    <i
      className="absolute shadow-[0_0_0_1.5px_var(--accent),0_0_0_2.5px_rgb(0_0_0/0.24),inset_0_0_0_1px_rgb(0_0_0/0.18)]"
      style={{ left, top, width, height }}
    />
  );
}

/** It drops onto the place that was pressed. */
function DraftPin({ at, scale }: { at: Points[number]; scale: number }) {
  return (
    <>
      <CommentBurst x={at[0] * scale} y={at[1] * scale} />
      <div
        data-draft-pin
        className="absolute inset-0 transition-[translate,opacity] duration-(--time-move) ease-glide starting:-translate-y-2.5 starting:opacity-0"
      >
        <CommentPin
          aria-hidden
          tabIndex={-1}
          shape="large"
          className="-translate-y-full bg-accent!"
          style={{ left: at[0] * scale, top: at[1] * scale }}
        />
      </div>
    </>
  );
}

/** What a press would be about. */
function useThingUnder(): [box: Box | null, hover: (point: Points[number] | null) => void] {
  const { player } = useFilm();
  const [box, setBox] = useState<Box | null>(null);
  const asked = useRef(0);
  async function hover(point: Points[number] | null) {
    // Each call takes a number, even one that only clears the box. An older call that finishes
    // later no longer matches the count and cannot bring back an outline the pointer has left.
    const own = ++asked.current;
    const link = player.link();
    if (!point || !link) return setBox(null);
    // Two questions in turn: which thing is at the point, then where that thing lies. Nothing
    // found, or a thing that fills the film, leaves no outline.
    const answer = await link.requestNewest('comment-at', 'at', [point]);
    const handle = answer?.[0]?.[0];
    const found = handle === undefined ? null : await link.requestNewest('comment-place', 'probe', [handle]);
    const rect = found?.elements[0]?.rect;
    // Null: a newer question is on its way.
    if (answer && own === asked.current) setBox(rect && !fillsFilm(rect, player.store.getState().size) ? rect : null);
  }
  return [box, (point) => void hover(point)];
}

/** Redraws only when a comment comes near or leaves, not with every frame. */
function useMarksNearby(): CommentMark[] {
  const { player } = useFilm();
  const marks = useCommentMarks();
  const open = useComments((comments) => comments.hovered ?? comments.open);
  const [near, setNear] = useState<CommentMark[]>([]);
  useEffect(
    () =>
      player.playhead.follow((time) => {
        // A comment without an end counts as ending where it begins: at 2 seconds it shows between
        // 1.6 and 2.4, and with an end at 5 until 5.4. The hovered one, or else the open one,
        // stays at any time.
        const isNear = ({ at, end = at, key }: CommentMark) => key === open || (time > at - NEAR && time < end + NEAR);
        const now = marks.filter(isNear);
        // Handing back the old array when the same marks stand in the same order lets React skip
        // the redraw. They are compared by identity, so a mark replaced by a new object counts as
        // a change.
        setNear((before) =>
          before.length === now.length && before.every((mark, place) => mark === now[place]) ? before : now,
        );
      }),
    [player, marks, open],
  );
  return near;
}
