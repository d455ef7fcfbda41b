import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Slider } from '@vantora/kit/controls/Slider.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { showCombo } from '@vantora/kit/keys/showCombo.ts';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { CheckboxMenuItem } from '@vantora/kit/popups/CheckboxMenuItem.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds, Span } from '@vantora/studio-contracts/units.ts';
import { useTimelineDock } from '../../studio/layout/timelineDock.ts';
import { keyOf } from '../../studio/clipKey.ts';
import { useFilm, useFilmState, usePlayer } from '../../studio/FilmContext.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { spansOf } from '../../studio/tracks/gaps.ts';
import { useScale, zoomShare, zoomTo } from '../../studio/tracks/timelineScale.ts';
import { useDragPreview } from './dragPreview.ts';
import { RunChip } from './RunChip.tsx';
import { zoomToRange } from './zoomToRange.ts';

interface TimelineToolsProps {
  /** The rows are in sight. */
  open: boolean;
  onOpen: (open: boolean) => void;
}

export function TimelineTools({ open, onOpen }: TimelineToolsProps) {
  const film = useFilm();
  const canUndo = useFilmState((state) => state.canUndo);
  const canRedo = useFilmState((state) => state.canRedo);
  const refused = useFilmState((state) => state.locks.refused);
  // Undo may have taken away what is chosen, and redo brings it back.
  const anyChosen = useStudio(({ elements, selectedElementIds: chosen }) =>
    elements.some((element) => chosen.has(keyOf(element))),
  );
  const hasRange = useStudio(({ rangeSelection }) => rangeSelection !== null);
  const snapping = useStudio((studio) => studio.snapping);
  return (
    <div className="flex h-9 flex-none items-center gap-px pl-0.5 text-tool" role="toolbar" aria-label="Timeline tools">
      <IconButton
        label="Undo"
        shortcut={showCombo('mod+z')}
        disabled={!canUndo}
        onClick={() => film.history.step('undo')}
      >
        <Icon name="undo" />
      </IconButton>
      <IconButton
        label="Redo"
        shortcut={showCombo('mod+shift+z')}
        disabled={!canRedo}
        onClick={() => film.history.step('redo')}
      >
        <Icon name="redo" />
      </IconButton>
      <Divider />
      <IconButton
        label="Delete"
        shortcut={showCombo('Backspace')}
        disabled={!anyChosen}
        blocked={anyChosen ? refused : null}
        onClick={() => film.edits.onDeleteSelection()}
      >
        <Icon name="trash" />
      </IconButton>
      {(anyChosen || hasRange) && <Divider />}
      <Chosen />
      <span className="flex-1" />
      <RunChip />
      <IconButton
        label={snapping ? 'Snapping is on' : 'Snapping is off'}
        on={snapping}
        onClick={() => useStudio.getState().setSnapping(!snapping)}
      >
        <Icon name="magnet" />
      </IconButton>
      <Zoom />
      <MoreTools open={open} onOpen={onOpen} />
    </div>
  );
}

const Divider = () => <span className="mx-[5px] h-4 w-px flex-none bg-line" />;

/** What the tools would act on. */
function Chosen() {
  const clip = useStudio(({ elements, selectedElementId }) =>
    elements.find((element) => keyOf(element) === selectedElementId),
  );
  const count = useStudio(({ selectedElementIds }) => selectedElementIds.size);
  const range = useStudio(({ rangeSelection }) => rangeSelection);
  const trim = useDragPreview((drag) => drag.trim);
  if (trim) return <TrimmedLength {...trim} />;
  if (range) return <Times {...range} />;
  if (!clip) return null;
  if (count > 1) return <span className="truncate text-ink-2">{count} clips</span>;
  return (
    <>
      <span className="truncate text-ink-2">{clip.label}</span>
      <Times start={clip.start} end={clip.start + clip.duration} />
    </>
  );
}

function TrimmedLength({ clip, duration }: { clip: TimelineElement; duration: Seconds }) {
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

const Times = ({ start, end }: Span) => (
  <span className="figures ml-2 whitespace-nowrap text-ink-3">
    {filmTime(start)} to {filmTime(end)}
  </span>
);

function Zoom() {
  const duration = usePlayer((player) => player.duration);
  const share = useScale((view) => Math.round(zoomShare(view, duration) * 100));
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

/** The view fills with what is chosen: a stretch, or clips. */
function ZoomToChosen() {
  const duration = usePlayer((player) => player.duration);
  const { elements, selectedElementIds, rangeSelection } = useStudio.getState();
  const spans = rangeSelection
    ? [rangeSelection]
    : spansOf(elements.filter((clip) => selectedElementIds.has(keyOf(clip))));
  const [first, last] = [spans[0], spans.at(-1)];
  return (
    <MenuItem disabled={!first} onClick={() => void zoomToRange(first!.start, last!.end, { duration })}>
      Zoom to the selection
    </MenuItem>
  );
}

function MoreTools({ open, onOpen }: TimelineToolsProps) {
  const meters = useTimelineDock((dock) => dock.meters);
  const {
    activeTool,
    setTool,
    rippleEditEnabled,
    setRippleEdit,
    linkedSelection,
    autoKeyframeEnabled,
    setAutoKeyframe,
  } = useStudio();
  return (
    <DropdownMenu
      align="end"
      side="top"
      trigger={
        <IconButton label="More timeline tools">
          <Icon name="more" />
        </IconButton>
      }
    >
      <ZoomToChosen />
      <MenuSeparator />
      <CheckboxMenuItem checked={activeTool === 'razor'} onCheckedChange={(on) => setTool(on ? 'razor' : 'select')}>
        Razor
      </CheckboxMenuItem>
      <CheckboxMenuItem checked={rippleEditEnabled} onCheckedChange={setRippleEdit}>
        Close gaps after a trim
      </CheckboxMenuItem>
      <CheckboxMenuItem checked={linkedSelection} onCheckedChange={(on) => useStudio.setState({ linkedSelection: on })}>
        Choose linked clips together
      </CheckboxMenuItem>
      <CheckboxMenuItem checked={autoKeyframeEnabled} onCheckedChange={setAutoKeyframe}>
        Keyframes on drag
      </CheckboxMenuItem>
      <CheckboxMenuItem checked={meters} onCheckedChange={(on) => useTimelineDock.setState({ meters: on })}>
        Show levels
      </CheckboxMenuItem>
      <CheckboxMenuItem checked={open} onCheckedChange={onOpen}>
        Show the timeline
      </CheckboxMenuItem>
    </DropdownMenu>
  );
}
