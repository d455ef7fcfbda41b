/*
 * Lays out the timeline's section: the tools at all times, and the rows, the hint and the meters
 * only while it is open. Whether it is open and how high it is come from the parent. Whether the
 * meters show and whether the timeline is locked come from shared state.
 */
import { useEffect } from 'react';
import { useFilm, useFilmState } from '../../studio/FilmContext.ts';
import { useTimelineDock } from '../../studio/layout/timelineDock.ts';
import { followSpokenFiles } from '../../studio/words/spokenFiles.ts';
import { MeterStrip } from '../meters/MeterStrip.tsx';
import { RangeEditHint } from './RangeEditHint.tsx';
import { TimelineTools } from './TimelineTools.tsx';
import { TrackView } from './TrackView.tsx';

interface TimelineDockProps {
  /** Off: only the tools are in sight. */
  open: boolean;
  /** Pixels, with the tools. */
  height: number;
  /**
   * The dock keeps no state of its own for this. It hands the function to the toolbar, and the
   * parent has to answer with a new value for open.
   */
  onOpen: (open: boolean) => void;
}

export function TimelineDock({ open, height, onOpen }: TimelineDockProps) {
  const meters = useTimelineDock((dock) => dock.meters);
  const { path } = useFilm();
  // Runs while the dock is closed too, since it hangs on the section and not on the rows. Its
  // return value is the cleanup, so another path ends the earlier following first.
  useEffect(() => followSpokenFiles(path), [path]);
  const locked = useFilmState(({ locks }) => locks.timelineLocked);
  // The height is set only when open; closed, the section shrinks to its tools. The hint and the
  // drop outline react to marks inside the group/rows element, so they have to stay in it together
  // with the tracks.
  return (
    <section
      aria-label="Timeline"
      data-open={open}
      data-locked={locked}
      data-tab-edits
      className="flex min-w-0 flex-none flex-col pr-2.5"
      style={open ? { height } : undefined}
    >
      <TimelineTools open={open} onOpen={onOpen} />
      {open && (
        <div className="timeline-body flex min-h-0 flex-1">
          <div className="group/rows relative flex min-w-0 flex-1 flex-col">
            <TrackView />
            <RangeEditHint />
            <i
              aria-hidden
              className="pointer-events-none absolute inset-0 z-7 hidden rounded-control inset-ring-2 inset-ring-accent group-has-data-drop-over/rows:block"
            />
          </div>
          {meters && <MeterStrip />}
        </div>
      )}
    </section>
  );
}
