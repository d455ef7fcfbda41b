import { KeyCap } from '@vantora/kit/marks/KeyCaps.tsx';

/** In the timeline's corner while the pointer is on the ruler, where a stretch is chosen. */
export function RangeEditHint() {
  return (
    <span
      aria-hidden
      className="pointer-events-none absolute right-2 bottom-3 z-8 rounded-control bg-ground text-micro text-ink-2 opacity-0 transition-opacity duration-(--time-quick) group-has-[[data-timeline-lanes]:hover]/rows:opacity-100"
    >
      <span className="flex items-center gap-1.5 rounded-control bg-(--timeline-shortcut-bg) px-2 py-1">
        <KeyCap>Shift</KeyCap> + drag/click to edit range
      </span>
    </span>
  );
}
