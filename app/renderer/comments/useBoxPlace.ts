import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import type { Points } from '@vantora/studio-contracts/stage/stageMark.ts';
import type { Box, Point } from '@vantora/studio-contracts/units.ts';
import { useEffect, useLayoutEffect, useRef, useState, type PointerEvent } from 'react';
import type { Film } from '../studio/film.ts';
import { useFilm, usePlayer } from '../studio/FilmContext.ts';
import type { CommentDraft } from '../composer/comments/commentDraft.ts';
import { boundsOf } from './pen/strokeShape.ts';
import { placeNearSpot } from './placeNearSpot.ts';
import { turnTail } from './turnTail.ts';

/** Screen pixels. */
const EDGE = 6;
const AIR = 10;
const MOST_THINGS = 200;
/** As a share of the picture: what is larger is its ground. */
const LARGEST = 0.5;

interface Subject extends Pick<CommentDraft, 'end' | 'point' | 'strokes' | 'time'> {
  /** What the box is about, in pixels of the film. Kept as long as it is the same. */
  things: readonly Box[];
}

/** Keeps a box with words beside what it is about and off what the film shows, until the person drags it elsewhere. */
export function useBoxPlace({ end, point, strokes, things, time }: Subject, scale: number) {
  const film = useFilm();
  const box = useRef<HTMLDivElement>(null);
  const at = useRef<Point & { byHand?: true }>(undefined);
  /** What its tail turns to. Screen pixels. */
  const about = useRef<Box>(null);
  const duration = usePlayer((player) => player.duration);
  const [content, setContent] = useState<Box[]>([]);

  useEffect(() => {
    let isOver = false;
    void previewContentBoxes(film).then((boxes) => isOver || setContent(boxes));
    return () => {
      isOver = true;
    };
  }, [film, time]);

  function moveTo(corner: NonNullable<typeof at.current>) {
    const { offsetHeight, offsetWidth, style } = box.current!;
    const room = roomOf(box.current!);
    const x = Math.max(room.x, Math.min(corner.x, room.x + room.width - offsetWidth));
    const y = Math.max(room.y, Math.min(corner.y, room.y + room.height - offsetHeight));
    at.current = { ...corner, x, y };
    Object.assign(style, { left: `${x}px`, top: `${y}px` });
    turnTail(box.current!, about.current);
  }

  useLayoutEffect(() => {
    const own = box.current!;
    const onScreen = ({ height, width, x, y }: Box) => ({
      x: x * scale,
      y: y * scale,
      width: width * scale,
      height: height * scale,
    });
    const corners = things.map(onScreen).flatMap(({ height, width, x, y }): Points => [
      [x, y],
      [x + width, y + height],
    ]);
    about.current = corners.length > 0 ? boundsOf(corners) : null;
    function place() {
      if (at.current?.byHand) return moveTo(at.current);
      if (!isOnStage(own)) return moveTo(aboveMark(own));
      const { clientHeight: height, clientWidth: width } = own.offsetParent!;
      const [room, size] = [roomOf(own), { width: own.offsetWidth, height: own.offsetHeight }];
      const covered = [...strokes.map(({ points }) => boundsOf(points)), ...things].map(onScreen);
      const [x, y] = point ?? strokes.at(-1)?.points.at(-1) ?? [];
      // A moment or a stretch stands at the picture's foot.
      const along = duration > 0 ? (time + (end ?? time)) / 2 / duration : 0.5;
      const spot =
        x === undefined || y === undefined ? { x: along * width, y: height } : { x: x * scale, y: y * scale };
      // A tall film leaves room beside all of it.
      const isBeside = -room.x >= size.width + AIR;
      const keepOff = covered.filter((one) => one.width * one.height < width * height * LARGEST);
      const corner = placeNearSpot(spot, size, {
        room,
        content: content.map(onScreen),
        keepOff: [...keepOff, ...(isBeside ? [{ x: 0, y: 0, width, height }] : [])].map(withAir),
        previous: at.current,
      });
      moveTo(corner ?? room);
    }
    place();
    const observer = new ResizeObserver(place);
    observer.observe(own);
    return () => observer.disconnect();
  }, [content, duration, end, point, scale, strokes, things, time]);

  function drag(press: PointerEvent<HTMLElement>) {
    if (press.button !== 0 || (press.target as Element).closest('button')) return;
    press.preventDefault();
    const from = at.current!;
    followPointer(press, {
      onMove: ({ x, y }) => moveTo({ x: from.x + x, y: from.y + y, byHand: true }),
      onEnd: (kept) => kept || moveTo(from),
    });
  }

  return { box, drag };
}

const isOnStage = (box: HTMLElement) => box.closest('[data-stage]') !== null;

/** What is said about a row of the timeline stands there. */
function aboveMark({ offsetHeight, offsetWidth }: HTMLElement): Point {
  const mark = document.querySelector('[data-timeline-tools] [data-draft-mark]')?.getBoundingClientRect();
  const { top, x } = mark ?? { x: innerWidth / 2, top: innerHeight / 2 };
  return { x: x - offsetWidth / 2, y: top - AIR - offsetHeight };
}

/**
 * The stage's width and the picture's height, as far as that is in sight, from the picture's corner; beside the stage, the
 * window.
 */
function roomOf(box: HTMLElement): Box {
  if (!isOnStage(box)) return { x: EDGE, y: EDGE, width: innerWidth - 2 * EDGE, height: innerHeight - 2 * EDGE };
  const { offsetParent } = box;
  const picture = offsetParent!.getBoundingClientRect();
  const stage = offsetParent!.closest('[data-stage]')!.getBoundingClientRect();
  // It cuts off a picture that is larger.
  const room = offsetParent!.closest('[data-film-box]')!.parentElement!.getBoundingClientRect();
  const top = Math.max(0, room.top - picture.top);
  return {
    x: stage.left - picture.left + EDGE,
    y: top + EDGE,
    width: stage.width - 2 * EDGE,
    height: Math.min(picture.height, room.bottom - picture.top) - top - 2 * EDGE,
  };
}

const withAir = ({ height, width, x, y }: Box): Box => ({
  x: x - AIR,
  y: y - AIR,
  width: width + 2 * AIR,
  height: height + 2 * AIR,
});

/** Where the film shows words and things now, in its own pixels. */
async function previewContentBoxes({ player }: Pick<Film, 'player'>): Promise<Box[]> {
  const link = player.link();
  const found = await link?.request('query', 'h1, h2, h3, p, svg, body :not(:has(*), svg *, script, style, audio)');
  const handles = found?.matches.slice(0, MOST_THINGS).map(({ handle }) => handle) ?? [];
  const places = handles.length > 0 ? await link?.request('probe', handles) : undefined;
  const { height, width } = player.store.getState().size;
  return (places?.elements ?? [])
    .filter(
      ({ rect, visible }) =>
        visible && rect.width > 2 && rect.height > 2 && rect.width * rect.height < width * height * LARGEST,
    )
    .map(({ rect }) => rect);
}
