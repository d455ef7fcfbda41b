/*
 * Draws the head of an audio group in the timeline: the fixed part at the left with its controls,
 * and beside it a thin line over the stretches its clips cover. Folding the group and opening its
 * effect lanes are two separate states, both changed through the same store action. The rows
 * themselves are not drawn here, only counted; the lanes follow below the head.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { useFilmState } from '../../studio/FilmContext.ts';
import { GroupVoiceItems } from './LookItems.tsx';
import { GroupLanes } from '../lanes/RowLanes.tsx';
import { useStudio } from '../../studio/store/studioStore.ts';
import { keyOf } from '../../studio/clipKey.ts';
import type { TrackGroup } from '../../studio/tracks/audioGroups.ts';
import { spansOf } from '../../studio/tracks/gaps.ts';
import { GROUP_HEAD, ROW_GAP } from '../../studio/tracks/rowGeometry.ts';

/** Above the rows of an audio group: its name, and a line where anything of it sounds. Folded, only that stays. */
export function GroupHead({ group, folded }: { group: TrackGroup; folded: boolean }) {
  // `clips` serves twice: its keys are what a click on the name selects, and its spans become the
  // line. `hidden` only dims that line, which keeps its place and length.
  const { id, label, rows, clips, hidden } = group;
  // Taken once without subscribing, since these are actions and not values to draw.
  const { select, setFolded } = useStudio.getState();
  // Anything but null here disables the voice choices in the menu. Folding, selecting and opening
  // lanes stay possible.
  const refused = useFilmState(({ locks }) => locks.refused);
  // Asks only about this group, so opening the lanes of another one does not draw this head again.
  // While true, the small buttons at the right stay in sight without the pointer, because their
  // span looks for an expanded button inside it.
  const isOpen = useStudio(({ expandedLaneOwnerIds }) => expandedLaneOwnerIds.has(id));
  // The margin belongs to the outer box, so the gap to the next row comes after the lanes, not
  // between them and the head.
  return (
    <div style={{ marginBottom: ROW_GAP }}>
      <div role="row" data-timeline-group={id} className="group/head flex" style={{ height: GROUP_HEAD }}>
        <div
          role="rowheader"
          className="sticky left-0 z-5 flex w-(--headers) flex-none items-center gap-[7px] bg-ground pr-2.5 pl-2 text-tool text-ink"
        >
          <button
            type="button"
            aria-expanded={!folded}
            aria-label={`${folded ? 'Show' : 'Hide'} the rows of ${label}`}
            className="flex-none text-ink-3 hover:text-ink"
            onClick={() => setFolded('collapsedGroupIds', [id], !folded)}
          >
            <Icon name={folded ? 'chevronRight' : 'chevronDown'} size={14} />
          </button>
          <button
            type="button"
            tabIndex={-1}
            aria-label={`Select ${label}`}
            title="Select group"
            className="min-w-0 flex-1 truncate text-left font-medium"
            onClick={() => select(clips.map(keyOf))}
          >
            {label}
          </button>
          <span className="absolute right-6 flex bg-ground pl-1 opacity-0 group-hover/head:opacity-100 focus-within:opacity-100 has-[[aria-expanded=true]]:opacity-100">
            <DropdownMenu
              aria-label={`Effects of ${label}`}
              trigger={
                <IconButton size="mini" label={`Open ${label} effects`}>
                  <Icon name="effects" size={12} />
                </IconButton>
              }
            >
              <GroupVoiceItems group={group} disabled={refused !== null} />
            </DropdownMenu>
            <IconButton
              size="mini"
              label={`${isOpen ? 'Hide' : 'Show'} the lanes of ${label}`}
              aria-expanded={isOpen}
              onClick={() => setFolded('expandedLaneOwnerIds', [id], !isOpen)}
            >
              <Icon name="wave" size={12} />
            </IconButton>
          </span>
          <span className="figures flex-none text-micro text-ink-3" title={`${rows.length} tracks`}>
            {rows.length}
          </span>
        </div>
        <div className="relative flex-1">
          {spansOf(clips).map(({ start, end }) => (
            <i
              key={start}
              className="absolute top-1/2 h-1 -translate-y-1/2 rounded-full bg-clip-sound-edge/45 data-muted:opacity-40"
              data-muted={hidden ? '' : undefined}
              style={{ left: `calc(var(--pps) * ${start} * 1px)`, width: `calc(var(--pps) * ${end - start} * 1px)` }}
            />
          ))}
        </div>
      </div>
      <GroupLanes group={group} />
    </div>
  );
}
