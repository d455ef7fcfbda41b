/**
 * Hears of the elements that are at least half in view, for as long as the person has the page before them; also of those
 * that come later. Answers the stop.
 */
export function watchSeen(
  within: HTMLElement,
  selector: string,
  hear: (seen: readonly HTMLElement[]) => void,
): () => void {
  const inView = new Set<HTMLElement>();
  const tell = () => {
    if (inView.size > 0 && document.visibilityState === 'visible') hear([...inView]);
  };
  const observer = new IntersectionObserver(
    (entries) => {
      for (const { intersectionRatio, target } of entries)
        inView[intersectionRatio >= 0.5 ? 'add' : 'delete'](target as HTMLElement);
      tell();
    },
    { threshold: 0.5 },
  );
  // What is observed already stays as it is.
  const find = () => within.querySelectorAll(selector).forEach((element) => observer.observe(element));
  find();
  const changes = new MutationObserver(find);
  changes.observe(within, { childList: true, subtree: true });
  document.addEventListener('visibilitychange', tell);
  return () => {
    observer.disconnect();
    changes.disconnect();
    document.removeEventListener('visibilitychange', tell);
  };
}
