import { trackPointerPresses } from './pointerPresses.ts';
import { CHAT_FOLLOW_RESUMED, CHAT_REVEAL } from './reveal.ts';

/** Pixels from the end within which a list counts as being there. */
const nearEnd = 24;
/** Milliseconds for which a scroll belongs to the key that was pressed before it. */
const keyWindow = 400;
/** Milliseconds for which a wheel that began on something that scrolls by itself stays with it. */
const nestedWindow = 250;
const touchDistance = 4;
const upKeys = new Set(['ArrowUp', 'PageUp', 'Home']);
const navigationKeys = new Set(['ArrowUp', 'ArrowDown', 'PageUp', 'PageDown', 'Home', 'End', ' ']);

export interface ChatFollow {
  /** Goes to the end and stays there: the person has sent something. */
  toLatest: () => void;
  /** The page takes the person to something earlier. */
  leave: () => void;
  stop: () => void;
}

/**
 * Keeps a list at its end while it grows. Only the person's own scroll, key, drag or press on something that unfolds
 * stops that; growing content and late pictures never do. `data-following` on the list tells whether it follows. While it
 * holds a `data-chat-later` its end is not the conversation's, and only the jump button goes there.
 */
export function chatFollow(list: HTMLElement, jump: HTMLElement): ChatFollow {
  const over = new AbortController();
  const { signal } = over;
  let following = true;
  let top = list.scrollTop;
  /** A button that is being pressed, or words that are being selected, must not move away under the pointer. */
  let isPressed = false;
  let barHeld = false;
  let keyAt = -Infinity;
  let touchY: number | undefined;
  let nested = { target: null as EventTarget | null, at: -Infinity };
  /** The person has opened or closed something: the place they look at stays. */
  let unfolded = false;

  const distance = () => list.scrollHeight - list.clientHeight - list.scrollTop;
  const hasLater = () => list.querySelector('[data-chat-later]') !== null;
  const toEnd = () => (list.scrollTop = list.scrollHeight);
  const showJump = () => {
    const hidden = following || list.clientHeight === 0 || (distance() <= nearEnd * 2 && !hasLater());
    if (jump.hidden !== hidden) jump.hidden = hidden;
  };
  const follow = (on: boolean, forced = false) => {
    if (on !== following && (forced || !on || !hasLater())) {
      following = on;
      list.toggleAttribute('data-following', on);
      if (on) list.dispatchEvent(new Event(CHAT_FOLLOW_RESUMED, { bubbles: true }));
    }
    showJump();
  };
  const settle = () => {
    // A hidden chat has no height, and no place to keep.
    if (list.clientHeight === 0) return showJump();
    if (unfolded) follow(distance() <= nearEnd);
    unfolded = false;
    if (following && !isPressed && distance() > 1) toEnd();
    top = list.scrollTop;
    showJump();
  };

  const sizes = new ResizeObserver(settle);
  sizes.observe(list);
  const watchChildren = () => [...list.children].forEach((child) => sizes.observe(child));
  const children = new MutationObserver((changes) => {
    watchChildren();
    // What has gone has no size that could change.
    if (changes.some(({ removedNodes }) => removedNodes.length > 0))
      requestAnimationFrame(() => signal.aborted || settle());
  });
  children.observe(list, { childList: true });
  watchChildren();

  const stopUnlessWhole = () => {
    if (list.scrollTop > 0) follow(false);
  };
  const passive = { passive: true, signal };

  list.addEventListener(
    'scroll',
    () => {
      const isDown = list.scrollTop > top;
      const isDriven = barHeld || performance.now() - keyAt < keyWindow;
      top = list.scrollTop;
      if (isDown && distance() <= nearEnd) follow(true);
      else if (isDriven && distance() > nearEnd) follow(false);
      else showJump();
    },
    passive,
  );
  list.addEventListener(
    'wheel',
    (event) => {
      const { deltaY, target, timeStamp: at } = event;
      if (scrollsInside(target, list) || (target === nested.target && at - nested.at < nestedWindow))
        nested = { target, at };
      else if (deltaY < 0) stopUnlessWhole();
    },
    passive,
  );
  list.addEventListener(
    'keydown',
    (event) => {
      if (event.defaultPrevented || !navigationKeys.has(event.key) || isEditable(event.target)) return;
      keyAt = performance.now();
      // An end that moves on would never be reached.
      if (event.key === 'End' && !scrollsInside(event.target, list)) {
        event.preventDefault();
        return toLatest();
      }
      // At once: words that arrive before the first pixel of the scroll would take the view back.
      if (upKeys.has(event.key) && !scrollsInside(event.target, list)) stopUnlessWhole();
    },
    { signal },
  );
  // The Tab key scrolls too, to whatever it reaches.
  list.addEventListener(
    'focusin',
    ({ target }) => {
      if ((target as Element).matches(':focus-visible')) keyAt = performance.now();
    },
    passive,
  );
  list.addEventListener(CHAT_REVEAL, () => distance() > nearEnd && follow(false), passive);
  list.addEventListener(
    'pointerdown',
    (event) => {
      if (event.target === list && event.offsetX >= list.clientWidth) barHeld = true;
    },
    passive,
  );
  const stopTracking = trackPointerPresses((targets) => {
    const wasPressed = isPressed;
    isPressed = targets.some((target) => target instanceof Node && list.contains(target));
    if (isPressed || !wasPressed) return;
    barHeld = false;
    const selection = getSelection();
    if (selection && !selection.isCollapsed && list.contains(selection.anchorNode) && distance() > nearEnd)
      follow(false);
    // After the click that comes of it.
    requestAnimationFrame(() => signal.aborted || unfolded || settle());
  });
  list.addEventListener('touchstart', ({ touches }) => (touchY = touches[0]?.clientY), passive);
  list.addEventListener(
    'touchmove',
    ({ touches }) => {
      if (touchY !== undefined && touches[0]!.clientY - touchY > touchDistance) stopUnlessWhole();
    },
    passive,
  );
  list.addEventListener(
    'click',
    (event) => {
      if (!(event.target as Element).closest('[aria-expanded], [data-close-steps]')) return;
      unfolded = true;
      // A menu opens elsewhere: what the list does next is not of the person's doing.
      requestAnimationFrame(() => setTimeout(() => (unfolded = false)));
    },
    { capture: true, signal },
  );
  const toLatest = () => {
    follow(true, true);
    toEnd();
    showJump();
  };
  jump.addEventListener('click', toLatest, { signal });

  list.toggleAttribute('data-following', true);
  settle();
  return {
    toLatest,
    leave: () => follow(false),
    stop() {
      over.abort();
      stopTracking();
      sizes.disconnect();
      children.disconnect();
    },
  };
}

function scrollsInside(target: EventTarget | null, list: HTMLElement): boolean {
  for (let element = target as Element | null; element && element !== list; element = element.parentElement) {
    const scrolls = element.scrollHeight > element.clientHeight + 1;
    if (scrolls && /auto|scroll/.test(getComputedStyle(element).overflowY)) return true;
  }
  return false;
}

function isEditable(target: EventTarget | null): boolean {
  return (
    target instanceof HTMLElement && (target.isContentEditable || /^(?:INPUT|TEXTAREA|SELECT)$/.test(target.tagName))
  );
}
