import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import type { PointerEvent } from 'react';
import { keyOf } from '../../studio/clipKey.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { eachFrame } from './eachFrame.ts';
import { rowAt, timeAt } from './timelineGeometry.ts';

/**
 * A press beside the clips lets go of them, and the film goes to that moment; drawn on, it chooses all that its box
 * touches. With Shift these come to the chosen ones, with Alt they leave them.
 */
export function beginMarquee(press: PointerEvent<HTMLDivElement>, seek: (time: Seconds) => void): void {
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

  const viewport = press.currentTarget;
  const view = viewport.getBoundingClientRect();
  const scrolled = { x: viewport.scrollLeft, y: viewport.scrollTop };
  const box = document.createElement('i');
  box.className = 'pointer-events-none fixed z-7 rounded-[3px] border border-ink-3 bg-hover';
  const frames = eachFrame((pointer) => {
    // Where it began moves with the rows.
    const x = press.clientX + scrolled.x - viewport.scrollLeft;
    const y = press.clientY + scrolled.y - viewport.scrollTop;
    const [left, right] = [Math.min(x, pointer.clientX), Math.max(x, pointer.clientX)];
    const [top, bottom] = [Math.min(y, pointer.clientY), Math.max(y, pointer.clientY)];
    // The hand may leave the timeline; the box does not.
    const seen = { left: Math.max(left, view.left), top: Math.max(top, view.top) };
    Object.assign(box.style, {
      left: `${seen.left}px`,
      top: `${seen.top}px`,
      width: `${Math.max(0, Math.min(right, view.right) - seen.left)}px`,
      height: `${Math.max(0, Math.min(bottom, view.bottom) - seen.top)}px`,
    });
    const [first, last] = [Math.floor(rowAt({ clientY: top })), Math.floor(rowAt({ clientY: bottom }))];
    const [from, to] = [timeAt({ clientX: left }), timeAt({ clientX: right })];
    const touched = elements
      .filter(({ start, duration, track }) => track >= first && track <= last && start < to && start + duration > from)
      .map(keyOf);
    const chosen = press.altKey ? before.filter((key) => !touched.includes(key)) : [...before, ...touched];
    const { selectedElementIds: now } = useStudio.getState();
    if (now.size !== new Set(chosen).size || chosen.some((key) => !now.has(key))) select(chosen, primary);
  });
  followPointer(press, {
    onMove({ x, y }, event) {
      if (!box.isConnected && Math.hypot(x, y) < 4) return;
      if (!box.isConnected) document.body.append(box);
      frames.to(event);
    },
    onEnd(kept) {
      frames.stop();
      if (kept && !box.isConnected && !press.shiftKey && !press.altKey) seek(timeAt(press));
      box.remove();
      if (!kept) select(before, primary);
    },
  });
}
