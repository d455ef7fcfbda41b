import type { PointerEvent } from 'react';
import { followPointer } from '../controls/followPointer.ts';

/** px that a press may tremble before it moves the row. */
const slack = 4;

/**
 * Moves a row of a list by its handle. The rows are marked `data-drag-row`; `onDrop` hears the place among them that the
 * row was let go at, and where it stood before; then the row slides into its place. Escape puts it back and drops nothing.
 */
export function dragAlong(
  press: PointerEvent<HTMLElement>,
  axis: 'x' | 'y',
  onDrop: (position: number, before: DOMRect) => void,
): void {
  const row = press.currentTarget.closest<HTMLElement>('[data-drag-row]');
  if (!row?.parentElement || press.button !== 0) return;
  const others = [...row.parentElement.children].filter((child) => child !== row && child.matches('[data-drag-row]'));
  const middles = others.map((other) => middleOf(other.getBoundingClientRect(), axis));
  const before = row.getBoundingClientRect();
  let moved = 0;

  followPointer(press, {
    onMove(distance) {
      if (!moved && Math.abs(distance[axis]) < slack) return;
      moved = distance[axis];
      row.dataset.dragging = '';
      row.style.translate = axis === 'y' ? `0 ${moved}px` : `${moved}px`;
    },
    onEnd(kept) {
      const letGo = row.getBoundingClientRect();
      delete row.dataset.dragging;
      row.style.translate = '';
      if (kept && moved) onDrop(dropPosition(middles, middleOf(before, axis) + moved), before);
      if (moved) requestAnimationFrame(() => slideFrom(letGo, row));
    },
  });
}

function slideFrom(from: DOMRect, row: HTMLElement) {
  const [now, style] = [row.getBoundingClientRect(), getComputedStyle(row)];
  // The token is 0 where the person asks for reduced motion; a built style sheet may write it in seconds.
  const time = style.getPropertyValue('--time-move');
  const duration = (Number.parseFloat(time) || 0) * (time.endsWith('ms') ? 1 : 1000);
  const translate = [`${from.left - now.left}px ${from.top - now.top}px`, '0 0'];
  if (duration) row.animate({ translate }, { duration, easing: style.getPropertyValue('--curve-glide') });
}

/** How many of the other rows lie before it. */
function dropPosition(middles: readonly number[], middle: number): number {
  return middles.filter((other) => other < middle).length;
}

function middleOf(box: DOMRect, axis: 'x' | 'y'): number {
  return axis === 'y' ? box.top + box.height / 2 : box.left + box.width / 2;
}
