/*
 * Shows the picture it was given, then replaces it with a short loop of frames taken from the
 * history entry of the run. One effect in useMovingStill fetches the frames in order and a timer
 * shows those that have arrived, both sharing one array. Until enough are there, or if they cannot
 * be had, the given picture stays.
 */
import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import type { Seconds, Span } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { usePlayer } from '../../studio/FilmContext.ts';
import { askStill } from '../history/stepStills.ts';

/**
 * Together with the rate below this covers 2 seconds of film, or less where the range ends sooner.
 */
const FRAMES = 6;
const FRAMES_PER_SECOND = 3;
/** From here on it moves, and the others join in. */
const ENOUGH = 3;

interface ChangeStripProps {
  job: Pick<AgentJob, 'historyEntryId' | 'projectPath'>;
  /** The picture that is there already. */
  still: string;
  /**
   * The time of the still, and the first moment of the loop.
   */
  at: Seconds;
  range: Span;
}

/** The film as a run has left it, for as long as one looks: first one picture, then it moves. */
export function ChangeStrip({ at, job, range, still }: ChangeStripProps) {
  const frame = useMovingStill(job, at, range);
  const duration = usePlayer((player) => player.duration);
  return (
    <span className="block w-64 py-1">
      <img
        alt="The video after the change"
        data-edit-still
        src={frame ?? still}
        className="block max-h-64 w-full rounded-clip object-contain"
      />
      <EditRangeBar range={range} at={at} filmSeconds={duration} />
    </span>
  );
}

/** Pictures are asked for one after another, and only while somebody looks. */
function useMovingStill({ historyEntryId, projectPath }: ChangeStripProps['job'], at: Seconds, { end }: Span) {
  const [frame, setFrame] = useState<string | null>(null);
  // With at 10 and an end of 20 this is 12; with an end of 11 it is 11, and the frames lie closer
  // together.
  const last = Math.min(end, at + FRAMES / FRAMES_PER_SECOND);

  useEffect(() => {
    // Whoever asked the system for less motion keeps the still, and no frames are fetched.
    const calm = matchMedia('(prefers-reduced-motion: reduce)').matches;
    if (!historyEntryId || calm) return;
    let over = false;
    let shown = 0;
    const frames: string[] = [];
    const timer = setInterval(() => {
      // Counts pictures that arrived, not requests made, so with fewer than three the still never
      // moves.
      if (frames.length < ENOUGH) return;
      // The array may grow between two ticks, so the remainder is taken of its present length.
      setFrame(frames[shown % frames.length]!);
      shown += 1;
    }, 1000 / FRAMES_PER_SECOND);
    const fetchFrames = async () => {
      for (let place = 0; place < FRAMES && !over; place += 1) {
        // From 10 to 12 the six times are 10, 10.33, 10.67 and so on to 11.67; the end itself is
        // left out.
        const time = at + ((last - at) * place) / FRAMES;
        // Each request waits for the one before. One without a picture is skipped and the loop
        // gets shorter.
        const picture = await askStill(projectPath, historyEntryId, 'after', time);
        if (picture) frames.push(picture);
      }
    };
    void fetchFrames();
    return () => {
      // Stops the loop before its next request; the one under way still finishes, but nothing
      // shows its picture.
      over = true;
      clearInterval(timer);
    };
  }, [at, historyEntryId, last, projectPath]);
  return frame;
}

/** Where in the film that is. */
function EditRangeBar({ at, filmSeconds, range }: { at: Seconds; filmSeconds: Seconds; range: Span }) {
  // Kept within 0 to 100, and 0 as long as the film has no length.
  const share = (time: Seconds) => (filmSeconds > 0 ? Math.min(Math.max(time / filmSeconds, 0), 1) * 100 : 0);
  return (
    <span aria-hidden data-edit-range className="relative mt-2 block h-1 rounded-full bg-current/25">
      <i
        className="absolute inset-y-0 min-w-1 rounded-full bg-current/70"
        style={{ left: `${share(range.start)}%`, width: `${share(range.end) - share(range.start)}%` }}
      />
      <i data-edit-at className="absolute -inset-y-0.5 w-0.5 bg-current" style={{ left: `${share(at)}%` }} />
    </span>
  );
}
