/** Pixels from the end within which a list counts as being there. */
const nearEnd = 24;
/** Milliseconds for which a scroll belongs to the key that was pressed before it. */
const keyWindow = 400;
const touchDistance = 4;
const navigationKeys = new Set(['ArrowUp', 'ArrowDown', 'PageUp', 'PageDown', 'Home', 'End', ' ']);

export interface ChatFollow {
  /** Goes to the end and stays there: the person has sent something. */
  toLatest: () => void;
  stop: () => void;
}

/**
 * Keeps a list at its end while it grows. Only the person's own scroll, key, drag or press on something that unfolds
 * stops that; growing content and late pictures never do. `data-following` on the list tells whether it follows.
 */
export function chatFollow(list: HTMLElement, jump: HTMLElement, onFollow: () => void): ChatFollow {
  const over = new AbortController();
  const { signal } = over;
  let following = true;
  let top = list.scrollTop;
  let barHeld = false;
  let keyAt = -Infinity;
  let touchY: number | undefined;
  /** The person has opened or closed something: the place they look at stays. */
  let unfolded = false;

  const distance = () => list.scrollHeight - list.clientHeight - list.scrollTop;
  const toEnd = () => (list.scrollTop = list.scrollHeight);
  const showJump = () => {
    const hidden = following || distance() <= nearEnd * 2;
    if (jump.hidden !== hidden) jump.hidden = hidden;
  };
  const follow = (on: boolean) => {
    if (on !== following) {
      following = on;
      list.toggleAttribute('data-following', on);
      if (on) onFollow();
    }
    showJump();
  };
  const settle = () => {
    // A hidden chat has no height, and no place to keep.
    if (list.clientHeight === 0) return;
    if (unfolded) follow(distance() <= nearEnd);
    unfolded = false;
    if (following && distance() > 1) toEnd();
    top = list.scrollTop;
    showJump();
  };

  const sizes = new ResizeObserver(settle);
  sizes.observe(list);
  for (const child of list.children) sizes.observe(child);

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
      if (event.deltaY < 0 && !scrollsInside(event.target, list)) stopUnlessWhole();
    },
    passive,
  );
  list.addEventListener(
    'keydown',
    (event) => {
      if (event.defaultPrevented || !navigationKeys.has(event.key) || isEditable(event.target)) return;
      keyAt = performance.now();
    },
    { signal },
  );
  list.addEventListener(
    'pointerdown',
    (event) => {
      if (event.target === list && event.offsetX >= list.clientWidth) barHeld = true;
    },
    passive,
  );
  for (const end of ['pointerup', 'pointercancel'] as const) {
    document.addEventListener(end, () => (barHeld = false), passive);
  }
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
      if ((event.target as Element).closest('[aria-expanded], [data-close-steps]')) unfolded = true;
    },
    { capture: true, signal },
  );
  const toLatest = () => {
    follow(true);
    toEnd();
    showJump();
  };
  jump.addEventListener('click', toLatest, { signal });

  list.toggleAttribute('data-following', true);
  settle();
  return {
    toLatest,
    stop() {
      over.abort();
      sizes.disconnect();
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
