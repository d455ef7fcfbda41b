import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import type { PointerEvent } from 'react';
import { keyOf } from '../../studio/clipKey.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import type { RowGeometry } from '../../studio/tracks/rowGeometry.ts';

/** A press beside the clips lets go of them; drawn on, it chooses all that its box touches. */
export function beginMarquee(press: PointerEvent<HTMLDivElement>, geometry: RowGeometry): void {
  const from = press.target as Element;
  const row = from.closest('[data-timeline-rows]');
  // A press in an open menu comes by here too: the menu belongs to the rows, though it is drawn elsewhere.
  if (
    press.button !== 0 ||
    !press.currentTarget.contains(from) ||
    from.closest('[data-clip], [data-timeline-lanes], [role="rowheader"]')
  )
    return;
  const { select, elements, selectedElementIds } = useStudio.getState();
  const before = press.shiftKey ? [...selectedElementIds] : [];
  select(before);
  if (!row) return;

  const lanes = document.querySelector('[data-timeline-lanes]')!;
  const view = press.currentTarget.getBoundingClientRect();
  const scale = Number(press.currentTarget.style.getPropertyValue('--pps'));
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
      const [origin, upper] = [lanes.getBoundingClientRect().left, row.getBoundingClientRect().top];
      const [first, last] = [top, bottom].map((edge) => Math.floor(geometry.getRowFromY(edge - upper)));
      const touched = elements.filter(
        ({ start, duration, track }) =>
          track >= first! &&
          track <= last! &&
          start < (right - origin) / scale &&
          start + duration > (left - origin) / scale,
      );
      select([...before, ...touched.map(keyOf)]);
    },
    onEnd(kept) {
      box.remove();
      if (!kept) select(before);
    },
  });
}
