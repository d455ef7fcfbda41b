import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { useEffect, useLayoutEffect, useRef, useState, type KeyboardEvent } from 'react';
import { useFilm, usePlayer } from '../studio/FilmContext.ts';
import { useFileAddress } from '../studio/frameToken.ts';
import { isEmptyComment, type CommentDraft } from './commentDraft.ts';
import { flyToRow } from './flyToRow.ts';
import { addPictures } from './commentPictures.ts';
import { changeDraft, dropDraft } from './pointAt.ts';
import { stageComment } from './stageComment.ts';

/** Screen pixels. */
const WIDTH = 272;
const GAP = 16;
const EDGE = 6;

/** Two words about what was pointed at. It stands beside it, never on it where there is room. */
export function CommentBox({ draft, scale }: { draft: CommentDraft; scale: number }) {
  const film = useFilm();
  const fileAddress = useFileAddress(film.id);
  const box = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLTextAreaElement>(null);
  const duration = usePlayer((player) => player.duration);
  const files = useRef<HTMLInputElement>(null);
  const [failure, setFailure] = useState('');
  const { element, end, id, images = [], strokes, time, words } = draft;

  useLayoutEffect(() => {
    const { style, offsetHeight, offsetParent } = box.current!;
    const picture = offsetParent!.getBoundingClientRect();
    const stage = offsetParent!.closest('[data-stage]')!.getBoundingClientRect();
    const { left, right, top, bottom } = placeOf(draft, scale, picture, duration);
    const room = { left: stage.left - picture.left + EDGE, right: stage.right - picture.left - EDGE };
    // A tall film leaves room beside all of it.
    const after = [picture.width, right].map((edge) => edge + GAP).find((edge) => edge + WIDTH <= room.right);
    const before = [0, left].map((edge) => edge - GAP - WIDTH).find((edge) => edge >= room.left);
    const beside = draft.point || strokes.length > 0 ? (after ?? before) : right - WIDTH / 2;
    const nearer = right + WIDTH - room.right < room.left + WIDTH - left ? room.right : room.left;
    const across = Math.max(room.left, Math.min(beside ?? nearer, room.right - WIDTH));
    const lowest = picture.height - offsetHeight;
    const under = bottom + GAP <= lowest ? bottom + GAP : top - GAP - offsetHeight;
    style.left = `${across}px`;
    style.top = `${Math.max(0, Math.min(beside === undefined ? under : top - 8, lowest))}px`;
  });
  // A page that was loaded anew brings it back, and the person may be somewhere else in it.
  useLayoutEffect(() => {
    if (words === '') field.current!.focus({ preventScroll: true });
    // eslint-disable-next-line react-hooks/exhaustive-deps -- once for each comment
  }, [id]);

  // Whoever turns to the message has said what they wanted to say here.
  useEffect(() => {
    const turn = ({ target }: Event) => {
      if (target instanceof Element && target.closest('[data-composer]')) stageComment(film);
    };
    window.addEventListener('focusin', turn);
    window.addEventListener('pointerdown', turn, true);
    return () => {
      window.removeEventListener('focusin', turn);
      window.removeEventListener('pointerdown', turn, true);
    };
  }, [film]);

  async function pin(chosen: readonly File[]) {
    setFailure(await addPictures(film, id, chosen));
  }

  function add() {
    const isSaid = !isEmptyComment(draft);
    stageComment(film);
    if (isSaid) flyToRow(box.current!, id);
  }

  function press(event: KeyboardEvent) {
    if (event.nativeEvent.isComposing) return;
    const { key, repeat, shiftKey } = event;
    // The key of the pen is still held.
    if (repeat && words === '' && key.length === 1) return event.preventDefault();
    if (key === 'Enter' && !shiftKey) {
      event.preventDefault();
      add();
    } else if (key === 'Escape') {
      event.stopPropagation();
      event.preventDefault();
      // Words and drawings stay until they are thrown away on purpose.
      if (isEmptyComment(draft)) dropDraft(film);
      else field.current!.blur();
    } else if (key === 'Backspace' && words === '' && strokes.length > 0) {
      event.preventDefault();
      changeDraft(film, id, { strokes: strokes.slice(0, -1) });
    }
  }

  const when = end === undefined ? filmTime(time) : `${filmTime(time)} to ${filmTime(end)}`;
  return (
    <div
      ref={box}
      role="group"
      aria-label="Comment"
      data-comment-box
      className="pointer-events-auto absolute z-3 rounded-panel bg-raised p-2 text-tool text-ink shadow-pop"
      style={{ width: WIDTH }}
      onPointerDown={(event) => event.stopPropagation()}
    >
      <div className="flex h-tool items-center gap-1.5 pl-1.5 text-ink-3">
        <span className="figures flex-none">{when}</span>
        {element && <span className="min-w-0 truncate text-ink-2">{element.label}</span>}
        <span className="flex-1" />
        <IconButton size="tool" label="Discard" onClick={() => dropDraft(film)}>
          <Icon name="close" size={13} />
        </IconButton>
      </div>
      <textarea
        ref={field}
        aria-label="Comment"
        rows={2}
        placeholder={strokes.length > 0 ? 'What should happen here?' : 'What should change?'}
        value={words}
        onChange={({ target }) => changeDraft(film, id, { words: target.value })}
        onKeyDown={press}
        onPaste={(event) => {
          const pasted = [...event.clipboardData.files];
          if (pasted.length === 0) return;
          event.preventDefault();
          void pin(pasted);
        }}
        className="field-sizing-content max-h-32 min-h-[42px] w-full resize-none bg-transparent px-1.5 py-1 text-read outline-none placeholder:text-ink-3"
      />
      {images.length > 0 && (
        <ul data-comment-images className="flex gap-1.5 px-1.5 pb-1.5">
          {images.map((path) => (
            <li key={path} className="relative size-9">
              <img alt="" src={fileAddress(path)} className="size-full rounded-clip object-cover" />
              <button
                type="button"
                aria-label={`Remove ${path.slice(path.lastIndexOf('/') + 1)}`}
                onClick={() => changeDraft(film, id, { images: images.filter((other) => other !== path) })}
                className="absolute -top-1 -right-1 grid size-4 place-items-center rounded-full bg-solid text-on-solid"
              >
                <Icon name="close" size={10} />
              </button>
            </li>
          ))}
        </ul>
      )}
      {failure && (
        <p role="alert" className="px-1.5 pb-1 text-failed">
          {failure}
        </p>
      )}
      <div className="flex items-center gap-1.5 text-micro text-ink-3">
        <IconButton size="tool" label="Add a picture" onClick={() => files.current!.click()}>
          <Icon name="image" size={14} />
        </IconButton>
        <input
          ref={files}
          hidden
          multiple
          type="file"
          accept="image/*"
          onChange={({ currentTarget }) => {
            void pin([...(currentTarget.files ?? [])]);
            // The same one can be chosen again.
            currentTarget.value = '';
          }}
        />
        <span className="flex-1">Sent with your next message</span>
        <Button size="tool" kind="solid" disabled={isEmptyComment(draft)} onClick={add}>
          Add
        </Button>
      </div>
    </div>
  );
}

/** What it is about, in screen pixels from the picture's corner; a moment or a stretch stands at the picture's foot. */
function placeOf(draft: CommentDraft, scale: number, picture: DOMRect, duration: number) {
  const { element, end, point, strokes, time } = draft;
  const all = strokes.length > 0 ? strokes.flat() : point ? [point] : [];
  const { box } = element ?? {};
  // Beside the whole thing, unless that is most of the picture.
  if (box && strokes.length === 0 && box.width * scale < picture.width * 0.6)
    all.push([box.x, box.y], [box.x + box.width, box.y + box.height]);
  if (all.length === 0) {
    const along = duration > 0 ? ((time + (end ?? time)) / 2 / duration) * picture.width : picture.width / 2;
    return { left: along, right: along, top: picture.height, bottom: picture.height };
  }
  const [xs, ys] = [all.map(([x]) => x * scale), all.map(([, y]) => y * scale)];
  return { left: Math.min(...xs), right: Math.max(...xs), top: Math.min(...ys), bottom: Math.max(...ys) };
}
