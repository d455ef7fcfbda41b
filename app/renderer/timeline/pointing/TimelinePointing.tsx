/*
 * Lays a surface over the rows that catches presses while a tool other than select is active. With
 * the draw tool a press becomes a stroke, which is shown while it grows and then staged as a row
 * of the draft; with another tool it starts a comment at that row and time. Strokes are kept in
 * seconds across and pixels down, so staged ones are fitted to the present layout and scale on
 * each render.
 */
import { useState, type PointerEvent } from 'react';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { drawLine, type DrawnLine } from '../../comments/pen/drawLine.ts';
import { usePen } from '../../comments/pen/usePen.ts';
import { commentOnTrack } from '../../comments/pointAt.ts';
import { inks, tips } from '../../composer/comments/penStroke.ts';
import { draftOf } from '../../composer/draft/draftStore.ts';
import { openRow } from '../../composer/staged/openRow.ts';
import { useFilm, useFilmState } from '../../studio/FilmContext.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { toolOverTimeline } from '../../studio/store/toolsSlice.ts';
import type { TrackLayout } from '../../studio/tracks/rowGeometry.ts';
import { rowAt, timeAt } from '../view/timelineGeometry.ts';
import { rowOfStroke, strokeOnRows, type TimelineStroke } from './timelineStroke.ts';
import { TrackComments } from './TrackComments.tsx';

/** Fewer points are a slip of the hand. */
const LEAST_POINTS = 4;

/** Over the rows: what is drawn there for the agent, and the comments about single rows. */
export function TimelinePointing({ layout, scale }: { layout: TrackLayout; scale: number }) {
  const film = useFilm();
  const tool = useStudio(toolOverTimeline);
  const inScene = useFilmState(({ scene }) => scene !== null);
  // The filter builds a new array each time; useShallow keeps the former one while the same rows
  // are in it.
  const staged = useStore(
    draftOf(film.path),
    useShallow(({ rows }) => rows.filter(({ stroke }) => stroke !== undefined)),
  );
  const [line, setLine] = useState<TimelineStroke | null>(null);
  // A scene alone has rows and a clock of its own.
  if (inScene) return null;

  function draw(press: PointerEvent<HTMLElement>) {
    // Measured on the parent because the drawing surface itself reaches above the rows. A point up
    // there gets a negative y.
    const { top } = press.currentTarget.parentElement!.getBoundingClientRect();
    const onRows = ({ points }: DrawnLine): TimelineStroke =>
      points.map(([clientX, clientY]) => ({ t: timeAt({ clientX }), y: clientY - top }));
    drawLine(press, {
      draw: (drawn) => setLine(onRows(drawn)),
      onEnd(drawn, shape) {
        // Cleared before the check, so a slip leaves no line behind either.
        setLine(null);
        if (!drawn || drawn.points.length < LEAST_POINTS) return;
        const row = rowOfStroke(onRows(drawn), shape.kind === 'loop', layout, film.player.store.getState().duration);
        // The row has to be in the draft before openRow is given its id.
        draftOf(film.path).setState(({ rows }) => ({ rows: [...rows, row] }));
        // There the person says what it means.
        openRow(film.path, row.id);
      },
    });
  }
  function press(event: PointerEvent<HTMLElement>) {
    if (event.button !== 0) return;
    event.stopPropagation();
    if (tool === 'draw') return draw(event);
    event.preventDefault();
    // Below the last row this is undefined, and the comment is made without a row.
    const row = layout.rows[Math.floor(rowAt(event))];
    // A press beyond the end counts as the end of the film: 12 seconds in a film of 10 becomes 10.
    const time = Math.min(timeAt(event), film.player.store.getState().duration);
    commentOnTrack(film, time, row);
  }

  return (
    <div data-timeline-tools className="pointer-events-none absolute inset-y-0 right-0 left-(--headers) z-4">
      {tool !== 'select' && (
        <div
          data-timeline-surface={tool}
          className="pointer-events-auto absolute inset-0 cursor-crosshair touch-none data-[timeline-surface=draw]:-top-6"
          onPointerDown={press}
        />
      )}
      {staged.map(({ id, stroke }) => (
        <Line key={id} id={id} points={strokeOnRows(stroke!, layout)} scale={scale} />
      ))}
      {line && <Line points={line} scale={scale} />}
      <TrackComments layout={layout} />
    </div>
  );
}

/**
 * Draws one stroke twice, first in black and 2 pixels wider, which leaves a rim of 1 pixel on each
 * side of the ink. At a scale of 50, a point at 1.5 seconds lies 75 pixels from the left. Only
 * staged lines have an id, and they are paler than the one being drawn.
 */
function Line({ id, points, scale }: { id?: string; points: TimelineStroke; scale: number }) {
  const { ink, tip } = usePen();
  const d = `M${points.map(({ t, y }) => `${(t * scale).toFixed(1)} ${y.toFixed(1)}`).join('L')}`;
  return (
    <svg
      aria-hidden
      data-staged-timeline-stroke={id}
      className={`absolute inset-0 size-full overflow-visible fill-none [stroke-linecap:round] [stroke-linejoin:round] ${id ? 'opacity-60' : ''}`}
    >
      <path d={d} className="stroke-black/45" strokeWidth={tips[tip] + 2} />
      <path d={d} stroke={inks[ink]} strokeWidth={tips[tip]} />
    </svg>
  );
}
