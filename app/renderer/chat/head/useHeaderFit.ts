import { useLayoutEffect, useRef } from 'react';

/** What gives way, in this order. A part names its own with `in-data-[folded~=NAME]:hidden`. */
const folds = ['update', 'meter', 'mode', 'agent', 'skills'];

/** Folds the labels of a row until it fits. It measures only when the row changes, and draws nothing anew. */
export function useHeaderFit() {
  const row = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const element = row.current!;
    const fit = () => {
      if (element.clientWidth === 0) return;
      for (let level = 0; level <= folds.length; level += 1) {
        element.dataset.folded = folds.slice(0, level).join(' ');
        if (element.scrollWidth <= element.clientWidth) return;
      }
    };
    const [sizes, contents] = [new ResizeObserver(fit), new MutationObserver(fit)];
    sizes.observe(element);
    contents.observe(element, { childList: true, characterData: true, subtree: true });
    void document.fonts.ready.then(fit);
    return () => {
      sizes.disconnect();
      contents.disconnect();
    };
  }, []);
  return row;
}
