/*
 * Offers the speed, ramp and fades of a clip, the grouping of several chosen sounds, and whatever
 * links are possible between clips. The option lists are built once for all menus and hold
 * strings, which are turned back into numbers when a choice is saved. What is offered depends on
 * the clip's tag, on the whole selection and on the link offers computed from the elements.
 */
import { SPEED_RAMPS } from '@vantora/core/lanes/speedRamps.ts';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuRadioGroup } from '@vantora/kit/popups/MenuRadioGroup.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import { Submenu } from '@vantora/kit/popups/Submenu.tsx';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { useKeyLabel } from '../../frame/personKeys.ts';
import { keyOf } from '../../studio/clipKey.ts';
import { linkOffers } from '../../studio/edits/linkEdits.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { useStudio } from '../../studio/store/studioStore.ts';

/**
 * Radio values are compared as strings, so both sides go through `String`: a rate of 1.25 matches
 * '1.25', while a rate of 1.1 marks none of the options.
 */
const speeds = [0.5, 0.75, 1, 1.25, 1.5, 2].map((rate) => ({ value: String(rate), label: `${rate}×` }));
/**
 * The keys of `SPEED_RAMPS` are the values that get saved, and its order is the order in the menu.
 */
const ramps = [
  { value: '', label: 'No ramp' },
  ...Object.entries(SPEED_RAMPS).map(([value, { label }]) => ({ value, label })),
];
/**
 * Zero is falsy and so gets the word instead of '0 s'; choosing it saves a fade of no length.
 */
const fades = [0, 0.25, 0.5, 1, 2].map((seconds) => ({
  value: String(seconds),
  label: seconds ? `${seconds} s` : 'None',
}));

interface ClipSoundActionsProps {
  clip: TimelineElement;
  /**
   * The whole selection, which grouping and links work on, while speed and fades change `clip`
   * alone.
   */
  chosen: readonly TimelineElement[];
  refused: string | null;
}

/** The part of a clip's menu that speaks of how it plays, and with whom. */
export function ClipSoundActions({ clip, chosen, refused }: ClipSoundActionsProps) {
  const keyLabel = useKeyLabel();
  const { edits } = useFilm();
  const { elements } = useStudio.getState();
  const offers = linkOffers(clip, chosen, elements);
  const plays = clip.tag === 'video' || clip.tag === 'audio';
  // Closes the submenus for a locked clip too. Grouping and links look at `refused` and at what
  // blocks the single offer.
  const disabled = refused !== null || clip.timelineLocked;
  // Leaves before the separator, so that an image without links does not end in an empty section.
  if (!plays && offers.length === 0) return null;

  function groupSounds() {
    let number = 1;
    // Finds the lowest free number. Ids of elements count as well as names of groups: with a group
    // `voices-1` and an element whose id is `voices-2`, the new group becomes `voices-3`.
    while (elements.some(({ audioGroup, domId }) => [audioGroup, domId].includes(`voices-${number}`))) number += 1;
    return edits.onGroupClips(chosen.map(keyOf), `voices-${number}`);
  }

  return (
    <>
      <MenuSeparator />
      {plays && (
        <Submenu label="Speed" disabled={disabled}>
          <MenuRadioGroup
            value={String(clip.playbackRate ?? 1)}
            options={speeds}
            onChange={(rate) => void edits.quickEdit.saveSpeed(clip, Number(rate))}
          />
          <MenuSeparator />
          <MenuRadioGroup
            value={clip.speedRamp ?? ''}
            options={ramps}
            onChange={(ramp) => void edits.quickEdit.saveRamp(clip, ramp || null)}
          />
        </Submenu>
      )}
      {plays &&
        clip.hasAudio !== false &&
        (['in', 'out'] as const).map((side) => (
          <Submenu key={side} label={`Fade ${side}`} disabled={disabled}>
            <MenuRadioGroup
              value={String((side === 'in' ? clip.fadeIn : clip.fadeOut) ?? 0)}
              options={fades}
              onChange={(seconds) => void edits.quickEdit.saveFade(clip, side, Number(seconds))}
            />
          </Submenu>
        ))}
      {chosen.length > 1 && chosen.every(({ tag }) => tag === 'audio') && (
        <MenuItem blocked={refused} onClick={groupSounds}>
          Group these sounds
        </MenuItem>
      )}
      {offers.map(({ label, key, wish, blocked }) => (
        <MenuItem
          key={label}
          shortcut={key && keyLabel(key)}
          blocked={refused ?? blocked}
          onClick={() => edits.onLinkEdit(wish)}
        >
          {label}
        </MenuItem>
      ))}
    </>
  );
}
