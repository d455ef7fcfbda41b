import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import type { PointerEvent } from 'react';
import { keyOf } from '../../studio/clipKey.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { rowAt, timeAt } from './timelineGeometry.ts';

/**
 * A press beside the clips lets go of them; drawn on, it chooses all that its box touches. With Shift these come to the
 * chosen ones, with Alt they leave them.
 */
export function beginMarquee(press: PointerEvent<HTMLDivElement>): void {
  const from = press.target as Element;
  const row = from.closest('[data-timeline-rows]');
  // A press in an open menu comes by here too: the menu belongs to the rows, though it is drawn elsewhere.
  if (
    press.button !== 0 ||
    !press.currentTarget.contains(from) ||
    from.closest('button, [data-clip], [data-timeline-lanes], [role="rowheader"]')
  )
    return;
  const { select, elements, selectedElementIds, selectedElementId: primary } = useStudio.getState();
  const before = press.shiftKey || press.altKey ? [...selectedElementIds] : [];
  select(before, primary);
  if (!row) return;

  const view = press.currentTarget.getBoundingClientRect();
  const box = document.createElement('i');
  box.className = 'pointer-events-none fixed z-7 rounded-[3px] border border-ink-3 bg-hover';
  followPointer(press, {
    onMove({ x, y }, event) {
      if (!box.isConnected && Math.hypot(x, y) < 4) return;
      if (!box.isConnected) document.body.append(box);
      const [left, right] = [press.clientX, event.clientX].sort((one, other) => one - other) as [number, number];
      const [top, bottom] = [press.clientY, event.clientY].sort((one, other) => one - other) as [number, number];
      // The hand may leave the timeline; the box does not.
      const seen = {
        left: Math.max(left, view.left),
        top: Math.max(top, view.top),
        right: Math.min(right, view.right),
        bottom: Math.min(bottom, view.bottom),
      };
      Object.assign(box.style, {
        left: `${seen.left}px`,
        top: `${seen.top}px`,
        width: `${Math.max(0, seen.right - seen.left)}px`,
        height: `${Math.max(0, seen.bottom - seen.top)}px`,
      });
      const [first, last] = [top, bottom].map((clientY) => Math.floor(rowAt({ clientY }))) as [number, number];
      const [from, to] = [left, right].map((clientX) => timeAt({ clientX })) as [number, number];
      const touched = elements
        .filter(
          ({ start, duration, track }) => track >= first && track <= last && start < to && start + duration > from,
        )
        .map(keyOf);
      const chosen = press.altKey ? before.filter((key) => !touched.includes(key)) : [...before, ...touched];
      select(chosen, primary);
    },
    onEnd(kept) {
      box.remove();
      if (!kept) select(before, primary);
    },
  });
}
