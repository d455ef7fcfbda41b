/** Pixels that the landing's top row has moved out of the way, and that its films have scrolled. */
export interface TopFold {
  folded: number;
  scrolled: number;
}

/** Scrolling down folds the row away before the films move; scrolling up brings the films to their start first. */
export function turnWheel({ folded, scrolled }: TopFold, delta: number, most: number): TopFold {
  if (delta > 0) {
    const taken = Math.max(0, Math.min(delta, most - folded));
    return { folded: folded + taken, scrolled: scrolled + delta - taken };
  }
  const back = Math.max(delta, -scrolled);
  return { folded: Math.max(0, folded + delta - back), scrolled: scrolled + back };
}

/** Answers the stop. */
export function foldTopOnWheel(landing: HTMLElement): () => void {
  const top = landing.querySelector<HTMLElement>('[data-landing-top]');
  if (!top) return () => {};
  const foldedNow = () => Number(landing.dataset.collapse ?? 0);
  const fold = (pixels: number) => {
    landing.dataset.collapse = String(pixels);
    top.style.marginTop = pixels ? `${-pixels}px` : '';
  };

  function turn(event: WheelEvent) {
    if (event.ctrlKey || event.deltaY === 0) return;
    const delta = event.deltaMode === WheelEvent.DOM_DELTA_LINE ? event.deltaY * 16 : event.deltaY;
    const films = scrollerAt(event.target as Element, landing);
    if (!films && delta > 0) return;
    const most = top!.offsetHeight + Number.parseFloat(getComputedStyle(top!).marginBottom);
    const before = { folded: Math.min(foldedNow(), most), scrolled: films?.scrollTop ?? 0 };
    const after = turnWheel(before, delta, most);
    // What moves the films alone is the browser's, which does it smoothly.
    if (after.folded === before.folded) return;
    event.preventDefault();
    fold(after.folded);
    if (films) films.scrollTop = after.scrolled;
  }
  // Whoever gets there by the keyboard sees where they are.
  const unfold = () => fold(0);
  landing.addEventListener('wheel', turn, { passive: false });
  top.addEventListener('focusin', unfold);
  return () => {
    landing.removeEventListener('wheel', turn);
    top.removeEventListener('focusin', unfold);
  };
}

/** Only the films make room for themselves; the words that are being written stay where they are. */
function scrollerAt(target: Element, landing: HTMLElement): HTMLElement | undefined {
  const part = target.closest<HTMLElement>('[data-landing-part=right]');
  if (!part || !landing.contains(part)) return undefined;
  for (let element = target as HTMLElement; element !== part.parentElement; element = element.parentElement!) {
    const scrolls = element.scrollHeight > element.clientHeight + 1;
    if (scrolls && /auto|scroll/.test(getComputedStyle(element).overflowY)) return element;
  }
  return undefined;
}
