import { TimelineTools } from './TimelineTools.tsx';
import { TrackView } from './TrackView.tsx';

interface TimelineDockProps {
  /** Off: only the tools are in sight. */
  open: boolean;
  /** Pixels, with the tools. */
  height: number;
  onOpen: (open: boolean) => void;
}

export function TimelineDock({ open, height, onOpen }: TimelineDockProps) {
  return (
    <section
      aria-label="Timeline"
      className="flex min-w-0 flex-none flex-col pr-2.5"
      style={open ? { height } : undefined}
    >
      <TimelineTools open={open} onOpen={onOpen} />
      {open && <TrackView />}
    </section>
  );
}
