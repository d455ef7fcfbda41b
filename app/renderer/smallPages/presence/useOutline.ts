/*
 * Measures the marked parts under the root and sends their rectangles and corner radii to the main
 * process when they differ from the last ones sent. One observer gathers the parts anew when the
 * tree changes, the other measures again when a part changes size.
 */
import { useEffect, type RefObject } from 'react';
import { overlay } from './overlay.ts';

/** The window is as large as all that may open in it; what is marked `data-part` is all that there is of it. */
export function useOutline(root: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const parts = () => [...root.current!.querySelectorAll<HTMLElement>('[data-part]')];
    let last = '';
    const tell = () => {
      const outline = parts().map((part) => {
        const { height, left, top, width } = part.getBoundingClientRect();
        const radius = Number.parseFloat(getComputedStyle(part).borderTopLeftRadius) || 0;
        // Edges are rounded outwards: left 10.4 and width 20.3 give x 10 and width 31 - 10 = 21.
        const [x, y] = [Math.floor(left), Math.floor(top)];
        return { left: x, top: y, width: Math.ceil(left + width) - x, height: Math.ceil(top + height) - y, radius };
      });
      const now = JSON.stringify(outline);
      if (now !== last) overlay.outline(outline);
      last = now;
    };
    const sizes = new ResizeObserver(tell);
    const follow = () => {
      sizes.disconnect();
      for (const part of parts()) sizes.observe(part);
      tell();
    };
    const changes = new MutationObserver(follow);
    // A new `data-side` moves parts without resizing them, which the resize observer would not
    // notice.
    changes.observe(root.current!, {
      childList: true,
      subtree: true,
      attributes: true,
      attributeFilter: ['data-side'],
    });
    follow();
    return () => {
      sizes.disconnect();
      changes.disconnect();
    };
  }, [root]);
}
