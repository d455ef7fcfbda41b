/** An element that lost the focus longer ago did not lose it to the frame. Milliseconds. */
const JUST_NOW = 200;
/** So often a film may take the focus from a field that is being written in. */
const MOST_THEFTS = 3;
const WRITTEN_IN = 'input, textarea, [contenteditable]:not([contenteditable=false])';

/**
 * A film's script can take the focus, and with it the letters that the person types: the film does not get them, and the field
 * does neither. It has it only while it is `lent`; else it goes back to where it was. `onThief`: a film that does not leave off.
 */
export function guardFocus(frame: HTMLIFrameElement, onThief: () => void) {
  const closed = new AbortController();
  let isLent = false;
  let thefts = 0;
  let left: EventTarget | null = null;
  let forgetting: ReturnType<typeof setTimeout> | undefined;

  function check() {
    if (isLent || (frame.getRootNode() as Partial<DocumentOrShadowRoot>).activeElement !== frame) return;
    const before = left;
    frame.blur();
    window.focus();
    if (!(before instanceof HTMLElement)) return;
    before.focus({ preventScroll: true });
    if (before.closest(WRITTEN_IN) && (thefts += 1) === MOST_THEFTS) onThief();
  }
  /** Forgotten by a timer, not by comparing times: when the page is held up, `check` still runs before the timer. */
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
