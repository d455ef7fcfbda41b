import { TimelineTools } from './TimelineTools.tsx';
import { TrackView } from './TrackView.tsx';

export function TimelineDock() {
  return (
    <section aria-label="Timeline" className="flex h-[284px] min-w-0 flex-none flex-col pr-2.5 low:h-[232px]">
      <TimelineTools />
      <TrackView />
    </section>
  );
}
