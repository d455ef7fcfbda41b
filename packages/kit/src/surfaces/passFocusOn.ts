import { focusableIn } from './focusableIn.ts';

const nameOf = (element: Element) => element.getAttribute('aria-label') ?? element.textContent;

/**
 * Where one part of a page takes the place of another, as a question does of the button that led to it, the focus goes
 * along: into what has come, else to what stands nearest. Answers the stop.
 */
export function passFocusOn(page: HTMLElement): () => void {
  /** What has the focus, then all that is around it. */
  let held: HTMLElement[] = [];

  function take({ target }: Event) {
    held = [];
    for (let at = target as HTMLElement | null; at && at !== page.parentElement; at = at.parentElement) held.push(at);
  }
  function leave({ target }: Event) {
    // What is taken out of the page loses the focus too, and only then is its place sought.
    setTimeout(() => {
      if (held[0] === target && held[0]?.isConnected) held = [];
    });
  }
  const observer = new MutationObserver((changes) => {
    const [gone, ...around] = held;
    if (!gone || gone.isConnected || document.activeElement !== document.body) return;
    const come = changes.flatMap(({ addedNodes }) => [...addedNodes]);
    const all = focusableIn(page);
    const inside = [...come, ...around].map((part) => all.filter((element) => part.contains(element)));
    const [near = []] = inside.filter(({ length }) => length > 0);
    const heir = near.find((element) => nameOf(element) === nameOf(gone)) ?? near[0];
    heir?.focus({ preventScroll: true });
  });

  page.addEventListener('focusin', take);
  page.addEventListener('focusout', leave);
  observer.observe(page, { childList: true, subtree: true });
  return () => {
    observer.disconnect();
    page.removeEventListener('focusin', take);
    page.removeEventListener('focusout', leave);
  };
}
