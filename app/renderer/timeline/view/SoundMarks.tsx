/*
 * Draws two kinds of marks on sound clips. One colours the stretches that are too loud at the
 * clip's volume and adds a badge, working from the measured levels of the sound's file. The other
 * tells by how many seconds a sound is out of step with its linked picture, and opens the clip's
 * menu when clicked. Neither draws anything when there is nothing to tell.
 */
import { findLinkedPartner, proposeSync } from '@vantora/core/timing/clipSync.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useMemo } from 'react';
import { useFilm } from '../../studio/FilmContext.ts';
import { useSoundLevels } from '../../studio/soundLevels.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { findLoudRuns } from './loudRuns.ts';

/** Over a sound's wave: where it is too loud at its volume. */
export function LoudMarks({ clip, path }: { clip: TimelineElement; path: ProjectPath }) {
  const { id } = useFilm();
  const levels = useSoundLevels(id, path);
  // The duration is time on the timeline, and the levels belong to the file. A clip of 4 s at a
  // rate of 2 therefore covers 8 s of sound, counted from its playbackStart.
  const { playbackStart: from = 0, playbackRate = 1, duration, volume = 1 } = clip;
  // Levels that are not there yet give a null peak, so no mark is drawn. The runs are shares of
  // the clip's width: from 0.25 to 0.5 is drawn at 25% with a width of 25%.
  const { runs, peak } = useMemo(
    () =>
      levels ? findLoudRuns(levels, { from, seconds: duration * playbackRate }, volume) : { runs: [], peak: null },
    [levels, from, duration, playbackRate, volume],
  );
  if (peak === null) return null;
  const words = `Peaks +${peak.toFixed(1)} dB at this volume; export lowers the whole mix`;
  return (
    <span className="pointer-events-none absolute inset-0">
      {runs.map((run) => (
        <i
          key={run.from}
          className="absolute inset-y-0 min-w-px bg-failed/35"
          style={{ left: `${run.from * 100}%`, width: `${(run.to - run.from) * 100}%` }}
        />
      ))}
      <span
        data-peak-badge
        title={words}
        className="pointer-events-auto absolute right-1 bottom-0.5 rounded-[3px] bg-clip-sound px-1 text-micro text-failed"
      >
        ▲ <span data-peak-text>Too loud</span>
      </span>
    </span>
  );
}

/** How far a sound has come away from its picture. Pressed, the clip's menu says how they meet again. */
export function SyncBadge({ clip }: { clip: TimelineElement }) {
  // Returns a plain number, so other changes in the store do not render the badge again. Hidden
  // indicators, a clip without a syncOrigin, no partner and no proposal all come out as 0.
  const offset = useStudio(({ elements, syncIndicatorsVisible }) => {
    const partner = syncIndicatorsVisible && clip.syncOrigin ? findLinkedPartner(clip, elements) : null;
    return partner ? (proposeSync(clip, partner)?.offset ?? 0) : 0;
  });
  if (clip.tag !== 'audio' || offset === 0) return null;
  // The sign is put in front by hand, so the digits come from the absolute value. Below a tenth
  // there are two decimals, because 0.04 would otherwise read 0.0; an offset of -1.5 gives "−1.5
  // s".
  const text = `${offset > 0 ? '+' : '−'}${Math.abs(offset).toFixed(Math.abs(offset) < 0.1 ? 2 : 1)} s`;
  return (
    <button
      type="button"
      tabIndex={-1}
      data-out-of-sync
      aria-label={`Out of sync by ${text}`}
      title="Out of sync with its picture"
      className="figures absolute top-1/2 left-2 z-2 -translate-y-1/2 rounded-[4px] bg-waiting-soft px-1.5 py-px text-micro font-medium text-waiting"
      onPointerDown={(event) => event.stopPropagation()}
      onClick={({ currentTarget }) => {
        // The event bubbles up from the badge as a right click would, carrying the badge's lower
        // left corner as its place. Stopping the pointerdown above keeps the press itself from
        // reaching the clip.
        const { left: clientX, bottom: clientY } = currentTarget.getBoundingClientRect();
        currentTarget.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, clientX, clientY }));
      }}
    >
      {text}
    </button>
  );
}
