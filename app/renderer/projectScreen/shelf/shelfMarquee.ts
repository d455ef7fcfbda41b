import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import type { PointerEvent } from 'react';

/** Pixels that a press may tremble. */
const SLACK = 4;

interface MarqueeParts {
  /** Keys of what the box touches now; called once it is drawn. */
  onTouch: (keys: string[]) => void;
  /** A plain press has drawn nothing. */
  onEnd: (drawn: boolean) => void;
}

/** Draws a box over the list from where it is pressed. */
export function beginShelfMarquee(press: PointerEvent<HTMLElement>, { onEnd, onTouch }: MarqueeParts): void {
  const list = press.currentTarget;
  const view = list.getBoundingClientRect();
  const box = document.createElement('i');
  box.className = 'pointer-events-none fixed z-7 rounded-[3px] border border-ink-3 bg-hover';
  box.dataset.mediaMarquee = '';
  box.ariaHidden = 'true';
  followPointer(press, {
    onMove({ x, y }, { clientX, clientY }) {
      if (!box.isConnected && Math.hypot(x, y) < SLACK) return;
      if (!box.isConnected) document.body.append(box);
      // The hand may leave the list; the box does not.
      const left = Math.max(view.left, Math.min(press.clientX, clientX));
      const right = Math.min(view.right, Math.max(press.clientX, clientX));
      const top = Math.max(view.top, Math.min(press.clientY, clientY));
      const bottom = Math.min(view.bottom, Math.max(press.clientY, clientY));
      Object.assign(box.style, {
        left: `${left}px`,
        top: `${top}px`,
        width: `${Math.max(0, right - left)}px`,
        height: `${Math.max(0, bottom - top)}px`,
      });
      const touched = [...list.querySelectorAll<HTMLElement>('[data-shelf-item]')].filter((item) => {
        const own = item.getBoundingClientRect();
        return own.left < right && own.right > left && own.top < bottom && own.bottom > top;
      });
      onTouch(touched.map((item) => item.dataset.shelfItem!));
    },
    onEnd() {
      const drawn = box.isConnected;
      box.remove();
      onEnd(drawn);
    },
  });
}
