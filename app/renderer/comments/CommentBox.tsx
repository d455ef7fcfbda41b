import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { useEffect, useMemo, useState } from 'react';
import { createPortal } from 'react-dom';
import { claimComposer } from '../composer/draft/inlineComposer.ts';
import { hasWords } from '../composer/references/wordsAndTools.ts';
import { SmallComposer } from '../composer/SmallComposer.tsx';
import { previewRange } from '../player/rangePreview.ts';
import { useFilm } from '../studio/FilmContext.ts';
import { isEmptyComment, type CommentDraft } from '../composer/comments/commentDraft.ts';
import { flyToRow } from '../composer/comments/flyToRow.ts';
import { guideCarries } from './pen/guidePen.ts';
import { letFall } from './pen/letFall.ts';
import { PenChoosers } from './pen/PenChoosers.tsx';
import { changeDraft, dropDraft, dropEmptyDraft } from './pointAt.ts';
import { stageComment, withFewPictures } from '../composer/comments/stageComment.ts';
import { useBoxPlace } from './useBoxPlace.ts';
import { TOO_MANY, useCommentPictures } from './useCommentPictures.ts';

/** Milliseconds. */
const LOOPS_AFTER = 400;

/** What is pressed without leaving a comment that has no words yet: the ends of its stretch stand on the timeline, too. */
const ITS_OWN = '[data-stage], [data-comment-box], [data-stretch-end], [data-chrome]:not(html)';

const heldStrokes = () => [...document.querySelectorAll('[data-held-stroke]')];

/** Two words about what was pointed at. It stands beside it, never on it where there is room. */
export function CommentBox({ draft, scale }: { draft: CommentDraft; scale: number }) {
  const film = useFilm();
  const { around, element, end, id, strokes, time, track, words } = draft;
  const things = useMemo(() => (element?.box ? [element.box] : []), [element]);
  const { box, drag } = useBoxPlace({ ...draft, things }, scale);
  // A page that was loaded anew brings it back, and the person may be somewhere else in it.
  const [isNew] = useState(words === '');
  const [takes, refused, refuse] = useCommentPictures(words);

  // Only for those who came by the keyboard: after a press of the pointer, Space should go on playing the film.
  const [opener] = useState(() =>
    document.querySelector<HTMLElement>(':is(button, [data-clip], [role="slider"]):focus-visible'),
  );
  const leave = () => opener?.focus();

  // Whoever starts the film now sees that stretch again and again. Its ends may still be under the hand.
  useEffect(() => {
    if (end === undefined) return;
    let stop: (() => void) | undefined;
    const about = `${filmTime(time)} to ${filmTime(end)}`;
    const timer = setTimeout(
      () => (stop = previewRange(film.player, { start: time, end }, { keepPaused: true, about })),
      LOOPS_AFTER,
    );
    return () => {
      clearTimeout(timer);
      stop?.();
    };
  }, [end, film, time]);

  useEffect(() => claimComposer('comment', () => stageComment(film)), [film]);
  useEffect(() => {
    const turn = ({ target, type }: Event) => {
      if (!(target instanceof Element)) return;
      // Whoever turns to the message has said what they wanted to say here.
      if (target.closest('[data-composer]')) stageComment(film);
      else if (type === 'pointerdown' && !target.closest(ITS_OWN)) dropEmptyDraft(film);
    };
    window.addEventListener('focusin', turn);
    window.addEventListener('pointerdown', turn, true);
    return () => {
      window.removeEventListener('focusin', turn);
      window.removeEventListener('pointerdown', turn, true);
    };
  }, [film]);

  function press(event: KeyboardEvent) {
    const { key, repeat, target } = event;
    if (key === 'Escape') {
      event.stopPropagation();
      // Words stay until they are thrown away on purpose.
      if (hasWords(words)) (target as HTMLElement).blur();
      else {
        letFall(heldStrokes());
        dropDraft(film);
      }
      leave();
      return true;
    }
    if (words !== '') return false;
    if (key === 'Backspace' && strokes.length > 0) {
      letFall(heldStrokes().slice(-1));
      if (strokes.length > 1) changeDraft(film, id, { strokes: strokes.slice(0, -1) });
      else {
        dropDraft(film);
        leave();
      }
    }
    // The key of the pen is still held.
    return key === 'Backspace' || (repeat && key.length === 1);
  }

  const content = (
    <div
      ref={box}
      role="dialog"
      aria-label="Comment"
      data-comment-box
      className="pointer-events-auto absolute z-3 w-[280px] [body>&]:fixed [body>&]:z-(--layer-floating) rounded-panel bg-raised p-1.5 text-tool text-ink shadow-pop"
      onPointerDown={(event) => event.stopPropagation()}
    >
      <div className="flex h-tool cursor-grab touch-none items-center gap-1.5 pl-1.5 text-ink-3" onPointerDown={drag}>
        <span className="figures flex-none">
          {end === undefined ? filmTime(time) : `${filmTime(time)} to ${filmTime(end)}`}
        </span>
        <span className="min-w-0 flex-1 truncate text-ink-2">
          {element?.label ?? around?.map(({ label }) => label).join(', ')}
        </span>
        {strokes.length > 0 && (
          <PenChoosers writing={() => box.current?.querySelector<HTMLElement>('[role="textbox"]') ?? null} />
        )}
        <IconButton
          size="tool"
          label="Discard"
          onClick={() => {
            letFall(heldStrokes());
            dropDraft(film);
            leave();
          }}
        >
          <Icon name="close" size={13} />
        </IconButton>
      </div>
      <SmallComposer
        autoFocus={isNew}
        label="Comment"
        placeholder={strokes.length > 0 ? 'What should happen here?' : 'What should change?'}
        value={words}
        onChange={(next) => {
          const words = withFewPictures(next);
          changeDraft(film, id, { words });
          if (words !== next) refuse(TOO_MANY);
        }}
        onKeyDown={press}
        action="Add to message"
        canSend={!isEmptyComment(draft)}
        takes={takes}
        onSend={() => {
          flyToRow(box.current!, id);
          const drawing = document.querySelector<HTMLElement>('[data-held-strokes]');
          if (drawing) {
            flyToRow(drawing, id);
            void guideCarries(id);
          }
          stageComment(film);
          leave();
        }}
      >
        {refused && (
          <p role="alert" className="px-1.5 pb-1.5 text-failed">
            {refused}
          </p>
        )}
      </SmallComposer>
    </div>
  );
  return track === undefined ? content : createPortal(content, document.body);
}
