/*
 * Draws the cell that stays at the left end of a timeline row: a switch for the whole track, its
 * name with a clip count, a button for lanes and, on sound rows, a volume control. The row comes
 * in as a prop, while the inner parts read the chosen and expanded clips, the cast and the edit
 * lock from shared stores. Nothing is kept here: presses go out through toggleLanes and the film's
 * edits, and the result comes back as new props or store state.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { IconName } from '@vantora/kit/icons/icons.data.ts';
import type { ClipKind } from '@vantora/kit/pieces/clipLook.ts';
import { memo } from 'react';
import { useFilm, useFilmState } from '../../studio/FilmContext.ts';
import type { TrackRow } from '../../studio/tracks/trackRows.ts';
import { useCast } from '../../studio/tracks/cast.ts';
import { keyOf } from '../../studio/clipKey.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { lanesId } from '../lanes/RowLanes.tsx';
import { toggleLanes } from '../lanes/toggleLanes.ts';
import { RowVolume } from './RowVolume.tsx';

/**
 * Typed as a full Record, so a new ClipKind does not compile until it has a sign here.
 */
const signs: Record<ClipKind, IconName> = {
  video: 'film',
  picture: 'image',
  text: 'font',
  sound: 'music',
  caption: 'captions',
  composition: 'layers',
};

/**
 * Thanks to memo, a render of the timeline passes this by while the row object is the same one;
 * the parts inside still follow their own stores.
 */
export const TrackHeader = memo(function TrackHeader({ row }: { row: TrackRow }) {
  const count = row.clips.length;
  return (
    <div
      role="rowheader"
      // What it has behind it reaches as far as the ring of a chosen clip that passes below.
      className="group/head sticky left-0 z-5 flex w-(--headers) [--pps:0] flex-none items-center gap-[7px] pr-2.5 pl-2 text-tool text-ink-2 before:absolute before:inset-x-0 before:-inset-y-[3px] before:-z-1 before:bg-ground"
    >
      <RowSwitch row={row} />
      <span className="flex-1 truncate" title={`${row.name}, ${count === 1 ? '1 clip' : `${count} clips`}`}>
        {row.name}
      </span>
      <LanesToggle row={row} />
      {row.sound && <RowVolume row={row} />}
    </div>
  );
});

/** Opens what changes over time in the row's chosen clip, and closes it again. */
function LanesToggle({ row }: { row: TrackRow }) {
  // The first expanded clip in row order. The selector hands back a clip of the row and no new
  // object, so other changes in the store don't cause a render.
  const open = useStudio(({ expandedClipIds }) => row.clips.find((clip) => expandedClipIds.has(keyOf(clip))));
  const chosen = useStudio(({ selectedElementId }) => row.clips.find((clip) => keyOf(clip) === selectedElementId));
  // An open clip goes before the chosen one, so the button can still close its lanes after another
  // clip in the row is chosen. With neither there is no button.
  const clip = open ?? chosen;
  if (!clip) return null;
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-expanded={open !== undefined}
      aria-controls={open && lanesId(row.index)}
      aria-label={`${open ? 'Hide' : 'Show'} ${clip.label} lanes`}
      title={`${open ? 'Hide' : 'Show'} lanes`}
      className="absolute right-2.5 bg-ground pl-1.5 text-ink-3 opacity-0 group-hover/head:opacity-100 hover:text-ink data-beside:right-[38px] narrow:data-beside:right-2.5 aria-expanded:text-(--timeline-accent)"
      data-beside={row.sound ? '' : undefined}
      onClick={() => toggleLanes(clip)}
    >
      <Icon name="fade" size={14} />
    </button>
  );
}

/** The row's sign. Under the pointer it is the button that hides its pictures or silences its sounds; it stays one while they are. */
function RowSwitch({ row: { cast, index, kind, sound, group, clips } }: { row: TrackRow }) {
  const face = useCast(({ faces }) => (cast === undefined ? undefined : faces[cast]));
  const { edits } = useFilm();
  const refused = useFilmState((state) => state.locks.refused);
  // One visible clip is enough for the track to count as on. With two of three clips hidden, isOff
  // is false and a press asks for hidden = true for the track.
  const isOff = clips.every(({ hidden }) => hidden);
  const [turnOn, turnOff] = sound ? ['Unmute', 'Mute'] : ['Show', 'Hide'];
  // Rows count from 0 but are spoken of from 1: index 0 reads "Hide track 1".
  const label = `${isOff ? turnOn : turnOff} track ${index + 1}`;
  // The icon tells the present state and the label the next step: a silenced row shows volumeMuted
  // and says "Unmute".
  const [on, off] = sound ? (['volumeOn', 'volumeMuted'] as const) : (['eye', 'eyeOff'] as const);
  return (
    <button
      type="button"
      aria-label={label}
      title={refused ?? label}
      aria-pressed={isOff}
      disabled={refused !== null}
      className="group/switch relative size-3.5 flex-none text-ink-3 enabled:hover:text-ink aria-pressed:text-(--timeline-accent)"
      onPointerDown={(press) => press.stopPropagation()}
      onClick={() => edits.onToggleTrackHidden(index, !isOff)}
    >
      {group === undefined && !isOff && (
        <span className="absolute inset-0 grid place-items-center group-focus-visible/switch:hidden group-enabled/switch:group-hover/head:hidden">
          {face ?? <Icon name={signs[kind]} size={14} />}
        </span>
      )}
      <Icon
        name={isOff ? off : on}
        size={14}
        className="absolute inset-0 not-group-aria-pressed/switch:hidden group-focus-visible/switch:block group-enabled/switch:group-hover/head:block"
      />
    </button>
  );
}
