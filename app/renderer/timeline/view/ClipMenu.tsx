/*
 * Fills the timeline's context menu, either for the chosen clip or for an empty place in a row.
 * `ClipMenu` owns whether the menu is open, and its content may close it when the clip it was
 * opened for disappears. The content follows the elements as they change but holds on to the clip
 * that was selected at first. Items that close gaps show their result through the drag preview
 * while the pointer rests on them, and the same track and time then go to the edit.
 */
import { showCombo } from '@vantora/kit/keys/showCombo.ts';
import { ContextMenu } from '@vantora/kit/popups/ContextMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import type { ClipMove } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useEffect, useEffectEvent, useState, type ComponentProps, type ReactElement } from 'react';
import { useKeyLabel } from '../../frame/personKeys.ts';
import { keyOf } from '../../studio/clipKey.ts';
import { useFlag } from '../../frame/flags.ts';
import { useFilm, useFilmState } from '../../studio/FilmContext.ts';
import { withLinked } from '../../studio/edits/clipSteps.ts';
import { cropClip } from '../../studio/layers/cropClip.ts';
import { useSideColumn } from '../../studio/layout/sideColumn.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { isHeard } from '../../studio/tracks/clipKind.ts';
import { planCloseAllGaps, planCloseGap } from '../../studio/tracks/gaps.ts';
import { seamBeside } from '../../studio/tracks/seams.ts';
import { endDrag, showDrag } from './dragPreview.ts';
import { LookItems, VoiceItems } from './LookItems.tsx';
import { SoundItems } from './SoundItems.tsx';
import { toggleLanes } from '../lanes/toggleLanes.ts';
import { openPicker } from '../transitions/openPicker.ts';
import { ClipSoundActions } from './ClipSoundActions.tsx';
import { WishItems } from './WishItems.tsx';

/** Where the menu was asked for. */
export interface TimelinePlace {
  /**
   * The row that was pressed, compared with the `track` of the elements.
   */
  track: number;
  time: Seconds;
}

/** One menu for all clips: a secondary press chooses the clip under it first. */
export function ClipMenu({ trigger, place }: { trigger: ReactElement; place: TimelinePlace | undefined }) {
  // Held here and not left to the menu, since the content must be able to close it from within
  // through `onGone`.
  const [open, setOpen] = useState(false);
  return (
    <ContextMenu aria-label="Clip" trigger={trigger} open={open} onOpenChange={setOpen}>
      <ClipActions place={place} onGone={() => setOpen(false)} />
    </ContextMenu>
  );
}

/** While the pointer is on it, the clips stand where they would go. */
function MovingItem({ moves, ...item }: ComponentProps<typeof MenuItem> & { moves: readonly ClipMove[] }) {
  // A click can take the item away without the pointer leaving it, and then no leave event comes.
  // Ending the preview on unmount keeps the clips from standing in places they were only tried in.
  useEffect(() => endDrag, []);
  // A move without a new start leaves the clip where it is; the length is taken from the element,
  // as closing a gap only shifts clips.
  const timeOf = ({ element, updates }: ClipMove) => ({
    start: updates.start ?? element.start,
    duration: element.duration,
  });
  // The map uses the same keys by which each clip looks up its own preview.
  return (
    <MenuItem
      {...item}
      onPointerEnter={() => showDrag({ clips: new Map(moves.map((one) => [keyOf(one.element), timeOf(one)])) })}
      onPointerLeave={endDrag}
    />
  );
}

/**
 * Chooses between three outcomes: nothing when the clip is gone, the row's items when no clip was
 * meant, and otherwise the clip's own items.
 */
function ClipActions({ place, onGone }: { place: TimelinePlace | undefined; onGone: () => void }) {
  const keyLabel = useKeyLabel();
  const film = useFilm();
  const { edits, player, enter } = film;
  const hasTransitions = useFlag('desktop-transitions');
  // Null while edits are allowed. Items that only read or look, such as copying, details and
  // lanes, do not ask for it.
  const refused = useFilmState((state) => state.locks.refused);
  // An edit, or an agent, may change the clip while its menu is open, or take it away.
  const elements = useStudio((studio) => studio.elements);
  // Read once per render without subscribing: a later change of selection alone does not redraw
  // the open menu.
  const { selectedElementIds, selectedElementId, expandedClipIds } = useStudio.getState();
  // Keeps the first value for as long as this content is mounted. Without it a selection that
  // changes meanwhile would turn the menu to another clip under the pointer.
  const [meant] = useState(selectedElementId);
  // Taken from the live elements, so a clip that was removed drops out even if its key is still in
  // the selection.
  const clips = elements.filter((element) => selectedElementIds.has(keyOf(element)));
  const clip = clips.find((element) => keyOf(element) === meant);
  // Tells a clip that vanished from a menu that was opened with no clip selected; in both cases
  // `clip` is undefined.
  const isGone = meant !== null && !clip;
  // `onGone` is a new function at each render of the parent. As an effect event it is called in
  // its latest form without making the effect run again.
  const close = useEffectEvent(onGone);
  // Closing sets state in the parent, which must not happen during render, so it waits for the
  // effect.
  useEffect(() => {
    if (isGone) close();
  }, [isGone]);
  // Has to come before the check for a missing clip, or the items of an empty place would flash up
  // until the menu closes.
  if (isGone) return null;
  const paste = (
    <MenuItem shortcut={keyLabel('paste')} blocked={refused} onClick={() => edits.onPasteClip()}>
      Paste
    </MenuItem>
  );
  if (!clip) {
    // Without a place the track becomes -1. With no element on such a track the row is empty, and
    // the item for hiding it is left out.
    const { track = -1, time = 0 } = place ?? {};
    const row = elements.filter((element) => element.track === track);
    const [gap, allGaps] = [planCloseGap(elements, track, time), planCloseAllGaps(elements, track)];
    // True only if no clip of the row is visible: with two hidden and one shown, the item hides
    // the whole row. An empty row would also count as hidden, but gets no such item.
    const isHidden = row.every(({ hidden }) => hidden);
    return (
      <>
        {paste}
        {gap.length > 0 && (
          <MovingItem moves={gap} blocked={refused} onClick={() => edits.onCloseTrackGap(track, time)}>
            Close the gap
          </MovingItem>
        )}
        {allGaps.length > 0 && (
          <MovingItem moves={allGaps} blocked={refused} onClick={() => edits.onCloseAllTrackGaps(track)}>
            Close all gaps of this row
          </MovingItem>
        )}
        {row.length > 0 && (
          <MenuItem blocked={refused} onClick={() => edits.onToggleTrackHidden(track, !isHidden)}>
            {isHidden ? 'Show this row in the film' : 'Hide this row from the film'}
          </MenuItem>
        )}
      </>
    );
  }

  // The clip that was meant decides for all chosen ones. If it is hidden, the item shows the whole
  // selection, even where other clips were visible already; locking works the same way.
  const { compositionSrc, hidden, timelineLocked } = clip;
  // Both ends are excluded: for a clip from 4 to 7 seconds, 4 and 7 give false and 4.5 gives true.
  // A frame can be frozen only with some of the clip left on each side.
  const isInside = (time: Seconds) => time > clip.start && time < clip.start + clip.duration;
  // A millisecond ahead of the clip, so that the time falls in the gap and not on the clip: a
  // start of 5 gives 4.999. Plan and edit both get this value and so mean the same gap.
  const beforeIt = clip.start - 0.001;
  const gap = planCloseGap(elements, clip.track, beforeIt);
  const seam = hasTransitions ? seamBeside(clip, elements) : undefined;
  return (
    <>
      {compositionSrc && (
        <>
          <MenuItem onClick={() => enter(clip)}>Open the scene</MenuItem>
          <MenuSeparator />
        </>
      )}
      <MenuItem
        shortcut={keyLabel('split')}
        blocked={refused}
        onClick={() => edits.onSplitElement(clip, player.playhead.time())}
      >
        Split at the playhead
      </MenuItem>
      {gap.length > 0 && (
        <MovingItem moves={gap} blocked={refused} onClick={() => edits.onCloseTrackGap(clip.track, beforeIt)}>
          Close the gap before it
        </MovingItem>
      )}
      {seam && (
        <MenuItem blocked={refused} disabled={clip.timelineLocked} onClick={() => openPicker(seam, 'clip_menu')}>
          Transition
        </MenuItem>
      )}
      {clip.tag === 'video' && (
        <MenuItem
          blocked={refused}
          disabled={!isInside(player.playhead.time())}
          onClick={() => edits.onFreezeFrame(clip, player.playhead.time())}
        >
          {isInside(player.playhead.time()) ? 'Freeze frame' : 'Freeze frame (move playhead inside clip)'}
        </MenuItem>
      )}
      {isHeard(clip) && <SoundItems clip={clip} refused={refused} />}
      <MenuItem shortcut={keyLabel('duplicate')} blocked={refused} onClick={() => edits.onDuplicateClip()}>
        Duplicate
      </MenuItem>
      <MenuItem shortcut={keyLabel('copy')} onClick={() => edits.onCopyClip()}>
        Copy
      </MenuItem>
      {paste}
      {isHeard(clip) && <VoiceItems clip={clip} disabled={refused !== null || clip.timelineLocked === true} />}
      {(clip.tag === 'video' || clip.tag === 'img') && (
        <>
          <LookItems clip={clip} disabled={refused !== null || clip.timelineLocked === true} />
          <MenuItem blocked={refused} disabled={clip.timelineLocked} onClick={() => void cropClip(film, clip)}>
            Crop
          </MenuItem>
        </>
      )}
      <WishItems clip={clip} refused={refused} />
      <MenuItem data-folds="inspector" onClick={() => useSideColumn.setState({ open: 'inspector' })}>
        Details
      </MenuItem>
      <MenuItem onClick={() => toggleLanes(clip)}>
        {expandedClipIds.has(keyOf(clip)) ? 'Hide lanes' : 'Show lanes'}
      </MenuItem>
      <ClipSoundActions clip={clip} chosen={clips} refused={refused} />
      <MenuSeparator />
      <MenuItem blocked={refused} onClick={() => edits.onToggleElementHidden(clips.map(keyOf), !hidden)}>
        {hidden ? 'Show in the film' : 'Hide from the film'}
      </MenuItem>
      <MenuItem blocked={refused} onClick={() => edits.onToggleLocked(clips, !timelineLocked)}>
        {timelineLocked ? 'Unlock' : 'Lock'}
      </MenuItem>
      <MenuSeparator />
      <MenuItem
        tone="danger"
        shortcut={showCombo('Backspace')}
        blocked={refused}
        onClick={() => edits.onDeleteElement(clip)}
      >
        Delete
      </MenuItem>
      {withLinked([clip], elements).length > 1 && (
        <MenuItem
          tone="danger"
          shortcut={keyLabel('deleteLinked')}
          blocked={refused}
          onClick={() => edits.onDeleteElementOnly(clip)}
        >
          Delete this clip only
        </MenuItem>
      )}
    </>
  );
}
