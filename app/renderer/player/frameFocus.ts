/** An element that lost the focus longer ago did not lose it to the frame. Milliseconds. */
const JUST_NOW = 200;

/**
 * A film's script can take the focus, and with it all that the person types. It has it only while it is `lent`; else it goes
 * back to where it was.
 */
export function guardFocus(frame: HTMLIFrameElement) {
  const closed = new AbortController();
  let isLent = false;
  let left: EventTarget | null = null;
  let forgetting: ReturnType<typeof setTimeout> | undefined;

  function check() {
    if (isLent || (frame.getRootNode() as Partial<DocumentOrShadowRoot>).activeElement !== frame) return;
    const before = left;
    frame.blur();
    window.focus();
    if (before instanceof HTMLElement) before.focus({ preventScroll: true });
  }
  /** By a timer rather than the clock: a page that is held up still comes to `check` first. */
  function remember({ target }: Event) {
    left = target;
    clearTimeout(forgetting);
    forgetting = setTimeout(() => (left = null), JUST_NOW);
  }
  const { signal } = closed;
  window.addEventListener('focusout', remember, { signal });
  window.addEventListener('blur', () => setTimeout(check), { signal });

  return {
    /** Nothing tells of a frame that takes the focus while the window has none. */
    check,
    lend(lent: boolean) {
      isLent = lent;
      if (lent) frame.contentWindow?.focus();
      else check();
    },
    stop: () => closed.abort(),
  };
}
