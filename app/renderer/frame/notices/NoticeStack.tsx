/*
 * Draws the posted notices as a pile in the window's corner and tells the store while the pointer
 * or the keyboard focus holds them. Each card measures its content and reports the height; the
 * stack turns the heights into a place for every card and hands it back as a style. Timing and
 * removal stay with the store, which finds a card by its `data-notice` attribute to play its way
 * out.
 */
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Notice } from '@vantora/kit/panels/Notice.tsx';
import { standInPlace } from '@vantora/kit/panels/placeNotices.ts';
import { topmostDialog } from '@vantora/kit/surfaces/openSurfaces.ts';
import { useCallback, useEffect, useLayoutEffect, useRef, useState, type CSSProperties } from 'react';
import { createPortal } from 'react-dom';
import {
  dismissByPerson,
  followVisibility,
  holdNotices,
  leaveNotice,
  useNoticeStack,
  type PostedNotice,
} from './noticeStore.ts';
import { reserveNotices } from './reserveRoom.ts';
import { useNoticeHolder } from './useNoticeHolder.ts';
import { useSwipeAway } from './useSwipeAway.ts';

/**
 * The store has its own number for the notices whose time runs. The two must agree, or a notice
 * could run out while hidden, or wait while in view.
 */
const inView = 3;
const gap = 8;
const peek = 14;

/**
 * Kept outside the component so that the `ref` stays the same function; a new one at each render
 * would make React release and take the place again every time.
 */
function takePlace(element: HTMLElement | null) {
  const stops = [reserveNotices(element), standInPlace(element)];
  return () => stops.forEach((stop) => stop?.());
}

/** The newest three notices; under the pointer they spread out and wait. */
export function NoticeStack() {
  const { notices, held } = useNoticeStack();
  useEffect(followVisibility, []);
  const [heights, setHeights] = useState<Record<number, number>>({});
  // Gives back the old record when the height is unchanged, which spares a render and keeps
  // measuring from going round in circles.
  const measure = useCallback(
    (id: number, height: number) =>
      setHeights((old) => (old[id] === height ? old : { ...stillShown(old), [id]: height })),
    [],
  );
  const newestFirst = notices.toReversed();
  const shown = newestFirst.slice(0, inView).map(({ id }) => heights[id] ?? 0);
  const newest = shown[0] ?? 0;
  // Heights of 60, 40 and 50 make 166 when spread out, the sum and two gaps of 8. Folded they make
  // 88: the newest card and two edges of 14.
  const total = held
    ? shown.reduce((sum, height) => sum + height + gap, -gap)
    : newest + peek * Math.max(0, shown.length - 1);

  const holder = useNoticeHolder(notices.length > 0);

  // It stays in the page when it is empty: what is announced is a change in it. Over a full screen it keeps to the top,
  // clear of subtitles and controls.
  return createPortal(
    <ol
      ref={takePlace}
      aria-label="Notices"
      className="fixed right-(--notice-right,16px) bottom-[calc(var(--notice-bottom,16px)+var(--note-reserve,0px))] w-[380px] max-w-[min(var(--notice-width,380px),100vw-32px)] text-ink in-[:fullscreen]:top-4 in-[:fullscreen]:right-4 in-[:fullscreen]:bottom-auto in-[:fullscreen]:max-w-[calc(100vw-32px)]"
      style={{ height: total, pointerEvents: held ? 'auto' : 'none' }}
      onPointerEnter={() => holdNotices(true)}
      onPointerLeave={() => holdNotices(false)}
      onFocus={({ target }) => target.matches(':focus-visible') && holdNotices(true)}
      onBlur={({ currentTarget, relatedTarget }) =>
        currentTarget.contains(relatedTarget) || currentTarget.matches(':hover') || holdNotices(false)
      }
    >
      {newestFirst.map((notice, layer) => (
        <NoticeCard
          key={notice.id}
          notice={notice}
          onMeasure={measure}
          folded={layer > 0 && !(held && layer < inView)}
          style={placeCard(layer, held, shown, newest)}
        />
      ))}
    </ol>,
    holder,
  );
}

/**
 * Drops the heights of cards that have left the page, so the record does not grow with every
 * notice posted.
 */
const stillShown = (heights: Record<number, number>) =>
  Object.fromEntries(Object.entries(heights).filter(([id]) => document.querySelector(`[data-notice="${id}"]`)));

/**
 * Cards stand at the bottom edge and are moved up from there; layer 0 is the newest and lies in
 * front.
 */
function placeCard(layer: number, held: boolean, heights: number[], newest: number): CSSProperties {
  if (layer >= inView) return { height: newest, zIndex: 0, visibility: 'hidden' };
  // Folded cards take the newest one's height to make an even pile. Layer 2 is raised by 28 pixels
  // and scaled to 0.9.
  if (!held)
    return { height: newest, translate: `0 ${-peek * layer}px`, scale: 1 - 0.05 * layer, zIndex: inView - layer };
  // Spread out, a card is raised by everything newer than it: with heights 60, 40 and 50, layer 2
  // goes up by 60 + 8 + 40 + 8 = 116.
  const below = heights.slice(0, layer).reduce((sum, height) => sum + height + gap, 0);
  return { height: heights[layer], translate: `0 ${-below}px`, zIndex: inView - layer };
}

interface NoticeCardProps {
  notice: PostedNotice;
  /**
   * Must keep its identity between renders: a new function would run the card's effect again, and
   * its cleanup moves the focus out of the card.
   */
  onMeasure: (id: number, height: number) => void;
  folded: boolean;
  style: CSSProperties;
}

function NoticeCard({ notice, onMeasure, folded, style }: NoticeCardProps) {
  const card = useRef<HTMLLIElement>(null);
  // The last focused element outside the notices, where the focus goes back when this card is
  // removed.
  const cameFrom = useRef<HTMLElement | null>(null);
  const swipe = useSwipeAway(() => dismissByPerson(notice, 'swipe'));
  // Handed to an action's `run`, which decides when the notice leaves. Unlike the close button and
  // the swipe, it does not call `onDismiss`.
  const dismiss = () => leaveNotice(notice.id);

  useLayoutEffect(() => {
    const element = card.current!;
    // The content is measured because the card's own height is set by the stack and would only
    // return what was put in.
    const inner = element.firstElementChild as HTMLElement;
    const observer = new ResizeObserver(() => onMeasure(notice.id, inner.offsetHeight));
    observer.observe(inner);
    onMeasure(notice.id, inner.offsetHeight);
    // Has to happen before the effect below moves the focus into the card, or the way back would
    // be lost.
    remember(document.activeElement);
    return () => {
      observer.disconnect();
      // A layout cleanup runs while the card is still in the page, so it can still see whether the
      // focus is inside.
      if (!element.contains(document.activeElement)) return;
      // With a dialog open the focus must stay within it: an element outside does not count, and
      // the dialog itself takes its place. Without one, the chat field is the fallback.
      const dialog = topmostDialog();
      const isThere = cameFrom.current && (dialog ?? document).contains(cameFrom.current);
      (isThere ? cameFrom.current : (dialog ?? document.querySelector<HTMLElement>('.chat-input')))?.focus();
      // The focus held the stack and has gone, so time runs again unless the pointer is still
      // there. It waits for a microtask because it changes the store in the middle of a commit.
      if (!element.parentElement?.matches(':hover')) queueMicrotask(() => holdNotices(false));
    };
  }, [notice.id, onMeasure]);

  // An explicit `leavesFocus` decides. Without it, a notice that stays until dismissed takes the
  // focus, and one that runs out does not.
  const takesFocus = notice.action !== undefined && !notice.busy && !(notice.leavesFocus ?? !notice.untilDismissed);
  useLayoutEffect(() => {
    // Whoever is writing would press it with their next blank.
    const isWriting = document.activeElement?.matches('input, textarea, [contenteditable=true]');
    if (takesFocus && !isWriting) card.current!.querySelector<HTMLElement>('[data-notice-action]')?.focus();
  }, [takesFocus]);

  // Elements inside notices are passed over, since they may be gone by the time the focus returns.
  function remember(focused: EventTarget | null) {
    if (focused instanceof HTMLElement && focused !== document.body && !focused.closest('[data-notice]'))
      cameFrom.current = focused;
  }

  // The order matters: the focus goes to the first button, which is `action` when there is one.
  const actions = [notice.action, notice.secondary].filter((action) => action !== undefined);
  return (
    <li
      ref={card}
      data-notice={notice.id}
      className="pointer-events-auto absolute inset-x-0 bottom-0 origin-bottom rounded-[12px] bg-raised transition-[translate,scale,height,transform,opacity] duration-(--time-move) ease-glide data-swiping:transition-none inert:overflow-hidden inert:shadow-pop starting:opacity-0"
      style={style}
      inert={folded}
      onFocus={({ relatedTarget }) => remember(relatedTarget)}
      {...swipe}
    >
      <Notice
        className={`w-full! ${folded ? '*:invisible' : ''}`}
        tone={notice.busy ? 'busy' : notice.tone === 'error' ? 'failed' : 'info'}
        onDismiss={notice.busy ? undefined : () => dismissByPerson(notice)}
        actions={
          actions.length > 0 &&
          actions.map(({ label, run }) => (
            <TextButton key={label} data-notice-action onClick={() => void run(dismiss)}>
              {label}
            </TextButton>
          ))
        }
      >
        {notice.message}
      </Notice>
    </li>
  );
}
