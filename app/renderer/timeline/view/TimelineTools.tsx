/*
 * Draws the toolbar over the rows: undo and redo, then the tools that change clips, then the
 * controls for snapping, linking and zoom. While the film's locks refuse edits, the tools for
 * clips are gone and RunChip, which reads the same locks, tells why. Chosen puts into words what
 * is selected or being trimmed, and Zoom translates between the slider's percent and the shared
 * scale.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Slider } from '@vantora/kit/controls/Slider.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { showCombo } from '@vantora/kit/keys/showCombo.ts';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds, Span } from '@vantora/studio-contracts/units.ts';
import { keyOf } from '../../studio/clipKey.ts';
import { useFilm, useFilmState, usePlayer } from '../../studio/FilmContext.ts';
import { HistoryButtons } from '../../studio/HistoryButtons.tsx';
import { useStudio } from '../../studio/store/studioStore.ts';
import { useScale, zoomShare, zoomTo } from '../../studio/tracks/timelineScale.ts';
import { ClipVolume } from '../dock/ClipVolume.tsx';
import { DrawHint } from '../dock/DrawHint.tsx';
import { LinkedSelection } from '../dock/LinkedSelection.tsx';
import { TimelineOptions } from '../dock/TimelineOptions.tsx';
import { UpdatingBadge } from '../dock/UpdatingBadge.tsx';
import { useDragPreview } from './dragPreview.ts';
import { RunChip } from './RunChip.tsx';

interface TimelineToolsProps {
  /** The rows are in sight. */
  open: boolean;
  /**
   * Passed on to the options menu, which is the only place in the toolbar that receives it.
   */
  onOpen: (open: boolean) => void;
}

export function TimelineTools({ open, onOpen }: TimelineToolsProps) {
  const film = useFilm();
  // Null means that edits are allowed. Any text takes away Delete, the selection's words and the
  // clip's volume, while the history buttons and the view's controls stay.
  const refused = useFilmState((state) => state.locks.refused);
  // Undo may have taken away what is chosen, and redo brings it back.
  const anyChosen = useStudio(({ elements, selectedElementIds: chosen }) =>
    elements.some((element) => chosen.has(keyOf(element))),
  );
  // Only a yes or no, so the toolbar does not render at each step while a range is being drawn
  // out. The range itself is read in Chosen.
  const hasRange = useStudio(({ rangeSelection }) => rangeSelection !== null);
  const snapping = useStudio((studio) => studio.snapping);
  return (
    <div
      className="@container flex h-9 flex-none items-center gap-px pl-0.5 text-tool"
      role="toolbar"
      aria-label="Timeline tools"
    >
      <HistoryButtons />
      <Divider />
      {/* Whoever holds the timeline stands in the place of what would change it. */}
      <RunChip />
      {refused === null && (
        <>
          <IconButton
            label="Delete"
            shortcut={showCombo('Backspace')}
            blocked={anyChosen ? null : 'Select a clip to delete'}
            onClick={() => film.edits.onDeleteSelection()}
          >
            <Icon name="trash" />
          </IconButton>
          {(anyChosen || hasRange) && <Divider />}
          <Chosen />
          <ClipVolume />
        </>
      )}
      <DrawHint />
      <span className="order-1 flex flex-none items-center gap-px">
        <UpdatingBadge />
        <IconButton
          label={snapping ? 'Snapping is on' : 'Snapping is off'}
          on={snapping}
          onClick={() => useStudio.getState().setSnapping(!snapping)}
        >
          <Icon name="magnet" />
        </IconButton>
        <LinkedSelection />
        <Zoom />
        <TimelineOptions open={open} onOpen={onOpen} />
      </span>
    </div>
  );
}

const Divider = () => <span className="mx-[5px] h-4 w-px flex-none bg-line" />;

/** What the tools would act on. */
function Chosen() {
  // The one main clip, whose name and times are shown. It is a separate value from the set of
  // chosen ids that is counted next.
  const clip = useStudio(({ elements, selectedElementId }) =>
    elements.find((element) => keyOf(element) === selectedElementId),
  );
  // Counted among the clips that exist, as the set can still hold ids of clips that are gone:
  // three ids with one clip missing give 2.
  const count = useStudio(
    ({ elements, selectedElementIds: chosen }) => elements.filter((element) => chosen.has(keyOf(element))).length,
  );
  const range = useStudio(({ rangeSelection }) => rangeSelection);
  const trim = useDragPreview((drag) => drag.trim);
  // The order sets what wins. A trim under way comes before a range, and a range comes before the
  // clips, so only one of them is told at a time.
  if (trim) return <TrimmedLength {...trim} />;
  if (range) return <Times {...range} />;
  if (!clip) return null;
  // With several clips a single name and its times would mislead, so only the number is given.
  if (count > 1) return <span className="truncate text-ink-2">{count} clips</span>;
  return (
    <>
      <span className="truncate text-ink-2">{clip.label}</span>
      <Times start={clip.start} end={clip.start + clip.duration} />
    </>
  );
}

function TrimmedLength({ clip, duration }: { clip: TimelineElement; duration: Seconds }) {
  // Negative when the clip gets shorter. Trimmed from 5 s to 3.8 s, it shows "3.8 s" and then "1.2
  // s shorter". A change under 0.05 s is left out, because it would be written as 0.0 s.
  const change = duration - clip.duration;
  const seconds = (time: number) => `${time.toFixed(1)} s`;
  return (
    <>
      <span className="truncate text-ink-2">{clip.label}</span>
      <span className="figures ml-2 font-medium whitespace-nowrap">{seconds(duration)}</span>
      {Math.abs(change) >= 0.05 && (
        <span className="figures ml-2 whitespace-nowrap text-ink-3">
          {seconds(Math.abs(change))} {change < 0 ? 'shorter' : 'longer'}
        </span>
      )}
    </>
  );
}

/**
 * Takes a start and an end, so a range fits as it is, while a clip needs its duration added to its
 * start first.
 */
const Times = ({ start, end }: Span) => (
  <span className="figures ml-2 whitespace-nowrap text-ink-3">
    {filmTime(start)} to {filmTime(end)}
  </span>
);

function Zoom() {
  const duration = usePlayer((player) => player.duration);
  // Rounded inside the selector, so that the controls render only when the whole percent changes.
  // The buttons are disabled by this rounded number.
  const share = useScale((view) => Math.round(zoomShare(view, duration) * 100));
  // Takes a percent and passes on a share, so 40 becomes 0.4. The slider calls it for preview and
  // commit alike, which makes the timeline zoom while the handle is still being dragged. The
  // buttons move by 12 from the rounded share: 40 goes to 52 or 28.
  const go = (to: number) => zoomTo(to / 100, duration);
  return (
    <div className="mx-1.5 flex w-[134px] items-center gap-0.5 text-ink-3">
      <IconButton size="mini" label="Show more of the film" disabled={share <= 0} onClick={() => go(share - 12)}>
        <Icon name="minus" size={13} />
      </IconButton>
      <Slider label="Timeline zoom" value={share} min={0} max={100} onPreview={go} onCommit={go} />
      <IconButton size="mini" label="Come closer" disabled={share >= 100} onClick={() => go(share + 12)}>
        <Icon name="plus" size={13} />
      </IconButton>
    </div>
  );
}
