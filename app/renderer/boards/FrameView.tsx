/*
 * Shows one frame large and gathers what is drawn and said about it. A press on the surface over
 * the picture sets a point or draws a line, turned from screen pixels into board pixels and put
 * into the frame's draft in the store. As soon as there is a draft, the small composer opens
 * beside the picture and edits that same draft. Sending turns it into a line of the next message
 * through `addFrameNote`, which also removes the draft, and with it the composer. The surface is
 * there only with a tool other than select; with select the reviewers' marks take its place.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { CommentPin } from '@vantora/kit/pieces/CommentPin.tsx';
import type { Points } from '@vantora/studio-contracts/stage/stageMark.ts';
import { useRef, useState, type PointerEvent } from 'react';
import { useStore } from 'zustand';
import { DrawnLines } from '../comments/DrawnLines.tsx';
import { drawLine, type DrawnLine } from '../comments/pen/drawLine.ts';
import { guideFollowsPen, guideReactsToStroke, letGoOfPen } from '../comments/pen/guidePen.ts';
import { PenChoosers } from '../comments/pen/PenChoosers.tsx';
import { usePen } from '../comments/pen/usePen.ts';
import { useCommentPictures } from '../comments/useCommentPictures.ts';
import type { PenStroke } from '../composer/comments/penStroke.ts';
import { draftOf } from '../composer/draft/draftStore.ts';
import { hasWords } from '../composer/references/wordsAndTools.ts';
import { SmallComposer } from '../composer/SmallComposer.tsx';
import { failureSentence } from '../frame/reports.ts';
import { useFilm } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { FrameDrawings, FrameFiles, NoteMarker } from './BoardGrid.tsx';
import { changeFrameDraft, draftOn, dropFrameDraft, frameDraftsOf, type FrameDraft } from './frameDraft.ts';
import { FrameMarks } from './FrameMarks.tsx';
import { FramePicture } from './FramePicture.tsx';
import { addFrameNote, notAdded } from './frameRow.ts';
import { frameName, type Board, type BoardFrame } from './readBoard.ts';
import { useFrameDrop } from './useFrameDrop.ts';

/** A slip of the hand has fewer points. */
const LEAST_POINTS = 4;
/**
 * For one draft. Once it is reached, a further line is not added and the earlier ones stay.
 */
const MOST_STROKES = 200;

/** One picture of the board, to draw on and to speak about. */
export function FrameView({ board, frame }: { board: Board; frame: BoardFrame }) {
  const film = useFilm();
  const picture = useRef<HTMLDivElement>(null);
  const tool = useStudio(({ previewTool }) => previewTool);
  const rows = useStore(draftOf(film.path), (draft) => draft.rows);
  // Undefined until something is begun on this frame; `change` then creates the draft.
  const held = useStore(frameDraftsOf(film.path), ({ drafts }) => draftOn(drafts, frame.number));
  const drop = useFrameDrop(frame);
  // The line under the pen, kept here while it grows. It enters the draft only when the pen is
  // lifted.
  const [line, setLine] = useState<PenStroke | null>(null);
  const [missed, setMissed] = useState(false);
  // Width to height, used to fit the picture into its container: in 1000 by 450, a board of 1920
  // by 1080 gets the smaller of 1000 and 450 × 1.78, so it is 800 wide and 450 high.
  const shape = board.width / board.height;

  // Merges into the draft, so setting a point keeps the strokes and words, and the other way
  // round.
  const change = (next: Partial<FrameDraft>) => changeFrameDraft(film.path, frame.number, next);

  // Begins a point or a line, whichever the tool asks for.
  function press(event: PointerEvent<HTMLDivElement>) {
    if (event.button !== 0) return;
    const { height, left, top, width } = event.currentTarget.getBoundingClientRect();
    // From the window's pixels to the board's. With the surface 960 wide and beginning at 100, a
    // press at 580 is halfway, which is 960 on a board 1920 wide. Drafts thus hold at any size of
    // the window.
    const onBoard = ([x, y]: Points[number]): Points[number] => [
      ((x - left) / width) * board.width,
      ((y - top) / height) * board.height,
    ];
    // A draft has a single point, so another press moves the pin.
    if (tool === 'comment') {
      event.preventDefault();
      return change({ point: onBoard([event.clientX, event.clientY]) });
    }
    // Read once at the press, so a line keeps its ink and tip to its end.
    const { ink, tip } = usePen.getState();
    const strokeOf = ({ points, widths }: DrawnLine) => ({ points: points.map(onBoard), widths, ink, tip });
    drawLine(event, {
      draw(drawn) {
        setLine(strokeOf(drawn));
        // The guide is given the point as the pen reports it, before it is turned into board
        // pixels.
        const [x, y] = drawn.points.at(-1)!;
        guideFollowsPen({ x, y }, true);
      },
      // `drawn` may be null, and then nothing is added. `shape` here is that of the stroke and
      // hides the picture's ratio of the same name.
      onEnd(drawn, shape) {
        setLine(null);
        // Three points are dropped, four are kept.
        const isKept = drawn !== null && drawn.points.length >= LEAST_POINTS;
        guideReactsToStroke(shape, isKept);
        // Taken from the store at this moment: `held` is from the render in which the press began,
        // and building on it could undo a change made while drawing.
        const strokes = draftOn(frameDraftsOf(film.path).getState().drafts, frame.number)?.strokes ?? [];
        if (isKept && strokes.length < MOST_STROKES)
          change({ strokes: [...strokes, { ...strokeOf(drawn), loop: shape.kind === 'loop' }] });
      },
    });
  }

  return (
    <div
      className="relative grid h-full place-items-center [container-type:size]"
      onPointerDown={({ currentTarget, target }) => setMissed(target === currentTarget)}
    >
      <div
        ref={picture}
        data-frame-drawing
        {...drop}
        className="relative data-drop-over:ring-2 data-drop-over:ring-accent"
        style={{ width: `min(100cqw, 100cqh * ${shape})`, aspectRatio: `${board.width} / ${board.height}` }}
      >
        <FramePicture key={frame.number} frame={frame} look="whole" />
        <FrameDrawings frame={frame} rows={rows} />
        {tool === 'select' && <FrameMarks board={board} frame={frame} />}
        {tool !== 'select' && (
          <div
            data-frame-draw-surface
            className="absolute inset-0 cursor-crosshair touch-none"
            onPointerDown={press}
            onPointerLeave={letGoOfPen}
          />
        )}
        {held && <DrawnLines film={board} strokes={held.strokes} />}
        {line && <DrawnLines film={board} strokes={[line]} />}
        {held?.point && (
          <CommentPin
            aria-hidden
            tabIndex={-1}
            shape="large"
            className="-translate-y-full bg-accent!"
            style={{ left: `${(held.point[0] / board.width) * 100}%`, top: `${(held.point[1] / board.height) * 100}%` }}
          />
        )}
        <FrameFiles frame={frame} rows={rows} />
        <NoteMarker frame={frame} rows={rows} />
      </div>
      {missed && tool === 'draw' && (
        <p
          role="status"
          data-frame-draw-missed
          className="pointer-events-none absolute bottom-3 rounded-panel bg-raised px-2.5 py-1.5 text-tool shadow-pop"
        >
          Draw over a frame&apos;s picture to send it
        </p>
      )}
      {held && <FrameComposer key={held.id} board={board} frame={frame} draft={held} change={change} />}
    </div>
  );
}

interface FrameComposerProps {
  board: Board;
  frame: BoardFrame;
  draft: FrameDraft;
  change: (next: Partial<FrameDraft>) => void;
}

/**
 * Edits the draft of one frame. It is keyed by the draft's id, so a new draft gets a composer
 * without the old one's failure or busy state.
 */
function FrameComposer({ board, change, draft, frame }: FrameComposerProps) {
  const film = useFilm();
  const box = useRef<HTMLDivElement>(null);
  const [busy, setBusy] = useState(false);
  const [failure, setFailure] = useState('');
  const [takes, refused] = useCommentPictures(draft.words);
  const { point, strokes, words } = draft;
  // Off what it is about.
  const about = [...strokes.flatMap(({ points }) => points), ...(point ? [point] : [])];
  // Compares the mean height of all points with the middle of the board, without dividing. On a
  // board 1080 high, points at 700 and 900 sum to 1600, more than 2 × 540, so the composer goes to
  // the top. With no points it is 0 > 0, and it stays at the bottom.
  const isLow = about.reduce((sum, [, y]) => sum + y, 0) > (about.length * board.height) / 2;
  const discard = () => dropFrameDraft(film.path, draft);

  // On failure the draft is untouched, so the sentence appears under the words and the same note
  // can be sent again.
  async function add() {
    setBusy(true);
    setFailure('');
    try {
      await addFrameNote(film, board, frame, draft);
    } catch (problem) {
      setFailure(failureSentence(problem, notAdded));
    } finally {
      setBusy(false);
    }
  }
  return (
    <div
      ref={box}
      role="dialog"
      aria-label={strokes.length > 0 ? 'Drawing' : 'Comment'}
      className={`absolute w-[320px] rounded-panel bg-raised p-1.5 text-tool shadow-pop ${isLow ? 'top-2' : 'bottom-2'}`}
    >
      <div className="flex h-tool items-center gap-1.5 pl-1.5 text-ink-2">
        <span className="min-w-0 flex-1 truncate">{frameName(frame)}</span>
        {strokes.length > 0 && (
          <PenChoosers writing={() => box.current?.querySelector<HTMLElement>('[role="textbox"]') ?? null} />
        )}
        <IconButton size="tool" label="Discard" onClick={discard}>
          <Icon name="close" size={13} />
        </IconButton>
      </div>
      <SmallComposer
        autoFocus
        label={strokes.length > 0 ? 'Drawing' : 'Comment'}
        placeholder={strokes.length > 0 ? 'Say what should change (optional)' : 'What should change?'}
        value={words}
        onChange={(next) => change({ words: next })}
        action="Add to message"
        busy={busy}
        canSend={strokes.length > 0 || hasWords(words)}
        takes={takes}
        onSend={() => void add()}
        onKeyDown={({ key }) => {
          // With words written, Escape only leaves the field and the draft stays. Without any it
          // discards the whole draft, strokes and point included.
          if (key === 'Escape') {
            if (hasWords(words)) (document.activeElement as HTMLElement).blur();
            else discard();
            return true;
          }
          // Backspace in an empty field takes back the last stroke, one for each press. A single
          // space in the field is enough to keep the strokes.
          if (key !== 'Backspace' || words !== '' || strokes.length === 0) return false;
          change({ strokes: strokes.slice(0, -1) });
          return true;
        }}
      />
      {(failure || refused) && (
        <p role="alert" className="px-1.5 pb-1 text-failed">
          {failure || refused}
        </p>
      )}
    </div>
  );
}
