import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import type { Points } from '@vantora/studio-contracts/stage/stageMark.ts';
import type { Box } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef, useState, type PointerEvent } from 'react';
import { useStore } from 'zustand';
import { useWidth } from '../frame/useWidth.ts';
import { useFilm, useFilmState, usePlayer } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { CommentBox } from './CommentBox.tsx';
import { commentDraftOf } from '../composer/comments/commentDraft.ts';
import type { CommentMark } from '../composer/comments/commentMarks.ts';
import { openComment, useComments } from '../composer/comments/commentThreads.ts';
import { DrawnLines } from './DrawnLines.tsx';
import { addStroke, commentAtPoint, fillsFilm, holdFilm } from './pointAt.ts';
import { useCommentMarks } from './useCommentMarks.ts';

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
  const scale = width / size.width;
  const tool = useStudio(({ previewTool }) => previewTool);
  const draft = useStore(commentDraftOf(film.path), (state) => state.draft);
  const inScene = useFilmState(({ scene }) => scene !== null);
  const near = useMarksNearby();
  const [line, setLine] = useState<Points>([]);
  const [hovered, hover] = useThingUnder();
  const points = tool !== 'select';

  function press(event: PointerEvent<HTMLDivElement>) {
    if (event.button !== 0) return;
    holdFilm(film);
    const { left, top } = event.currentTarget.getBoundingClientRect();
    const at = ({ clientX, clientY }: Pick<MouseEvent, 'clientX' | 'clientY'>): Points[number] => [
      (clientX - left) / scale,
      (clientY - top) / scale,
    ];
    const stroke: Points = [at(event)];
    let drawn = tool === 'draw';
    followPointer(event, {
      onMove({ x, y }, moved) {
        drawn ||= Math.hypot(x, y) > THRESHOLD;
        // The system tells of several steps of the hand at once.
        const steps = moved.getCoalescedEvents?.() ?? [];
        stroke.push(...(steps.length > 0 ? steps : [moved]).map(at));
        if (drawn) setLine([...stroke]);
      },
      onEnd(kept) {
        setLine([]);
        if (!kept) return;
        void (drawn ? addStroke(film, stroke) : commentAtPoint(film, stroke[0]!));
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
            const isFree = tool === 'comment' && event.buttons === 0;
            hover(isFree ? [(event.clientX - left) / scale, (event.clientY - top) / scale] : null);
          }}
          onPointerLeave={() => hover(null)}
        />
      )}
      {points && hovered && <Outline box={hovered} scale={scale} />}
      {draft?.element?.box && draft.strokes.length === 0 && <Outline box={draft.element.box} scale={scale} />}
      {!inScene &&
        near.map(({ live, number, point, strokes, ...mark }) => (
          <div key={mark.key}>
            {strokes.length > 0 && <DrawnLines film={size} strokes={strokes} quiet={!live} />}
            {point && (
              <Pin at={point} scale={scale} number={number} live={live} onOpen={() => openComment(film, mark)} />
            )}
          </div>
        ))}
      {draft && draft.strokes.length > 0 && <DrawnLines film={size} strokes={draft.strokes} />}
      {line.length > 0 && <DrawnLines film={size} strokes={[line]} />}
      {draft?.point && draft.strokes.length === 0 && <DraftPin key={draft.id} at={draft.point} scale={scale} />}
      {draft && width > 0 && <CommentBox key={`box ${draft.id}`} draft={draft} scale={scale} />}
    </div>
  );
}

function Outline({ box, scale }: { box: Box; scale: number }) {
  const [left, top, width, height] = [box.x, box.y, box.width, box.height].map((pixels) => pixels * scale);
  return (
    <i
      className="absolute shadow-[0_0_0_1.5px_var(--accent),0_0_0_2.5px_rgb(0_0_0/0.24),inset_0_0_0_1px_rgb(0_0_0/0.18)]"
      style={{ left, top, width, height }}
    />
  );
}

interface PinProps {
  at: Points[number];
  scale: number;
  /** Absent while it is being written. */
  number?: number;
  live?: boolean;
  onOpen?: () => void;
}

function Pin({ at: [x, y], live, number, onOpen, scale }: PinProps) {
  return (
    <button
      type="button"
      // The same comment stands on the bar, where the keys reach it.
      tabIndex={-1}
      aria-hidden
      data-comment-pin={number ?? 'new'}
      onClick={onOpen}
      className={`figures absolute grid size-5 -translate-y-full place-items-center rounded-full rounded-bl-[3px] text-[11px] leading-none font-title shadow-pop ${onOpen ? 'pointer-events-auto' : ''} ${live || number === undefined ? 'bg-accent text-on-accent' : 'bg-solid text-on-solid'}`}
      style={{ left: x * scale, top: y * scale }}
    >
      {number}
    </button>
  );
}

/** It drops onto the place that was pressed. */
function DraftPin({ at, scale }: Pick<PinProps, 'at' | 'scale'>) {
  return (
    <>
      <i
        data-draft-burst
        className="absolute size-9 -translate-1/2 rounded-full border-[1.5px] border-accent opacity-0 transition-[opacity,scale] duration-500 motion-reduce:hidden starting:scale-20 starting:opacity-100"
        style={{ left: at[0] * scale, top: at[1] * scale }}
      />
      <div
        data-draft-pin
        className="absolute inset-0 transition-[translate,opacity] duration-(--time-move) ease-glide starting:-translate-y-2.5 starting:opacity-0"
      >
        <Pin at={at} scale={scale} />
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
    const own = ++asked.current;
    const link = player.link();
    if (!point || !link) return setBox(null);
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
        const isNear = ({ at, end = at, key }: CommentMark) => key === open || (time > at - NEAR && time < end + NEAR);
        const now = marks.filter(isNear);
        setNear((before) =>
          before.length === now.length && before.every((mark, place) => mark === now[place]) ? before : now,
        );
      }),
    [player, marks, open],
  );
  return near;
}
