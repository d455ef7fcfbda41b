/*
 * Builds the menu for the chosen layer, with items that depend on its tag, its capabilities, its
 * data attributes and whether other things are chosen with it. Most edits share one reason for
 * being blocked, worked out once at the top and handed down to the items and helper components.
 * Two helpers have to ask the film first, one for a keyframe at the playhead and one for files to
 * replace the media with; they draw something usable before the answer is there.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { showCombo } from '@vantora/kit/keys/showCombo.ts';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import { Submenu } from '@vantora/kit/popups/Submenu.tsx';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { Point } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { useKeyLabel } from '../frame/personKeys.ts';
import { promptToEdit } from './prompt/stagePrompt.ts';
import { copyRequest } from './copyRequest.ts';
import { PictureItems } from './PictureItems.tsx';
import { replaceMedia } from './strip/replaceMedia.ts';
import { ThingsHere } from './ThingsHere.tsx';
import { restackChosen } from './restack.ts';
import { PATH_ENDS } from '../studio/animation/animationEdits.ts';
import type { ReplaceOptions } from '../studio/edits/mediaReplace.ts';
import { useFilm } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { showInShelf } from '../studio/layout/shelfSection.ts';
import { stageAsks } from '../studio/layers/stageAsks.ts';
import { areCaptions, canRetype } from '../studio/layers/selectElement.ts';

/**
 * In order: the step given to `restackChosen`, the label, the icon and the name under which the
 * shortcut is looked up. `as const` keeps these as literal types, so a misspelt one can fail the
 * type check instead of passing as any string.
 */
const stackingSteps = [
  ['bring-forward', 'Bring forward', 'chevronUp', 'bringForward'],
  ['send-backward', 'Send backward', 'chevronDown', 'sendBackward'],
  ['bring-to-front', 'Bring to front', 'chevronUp', 'bringToFront'],
  ['send-to-back', 'Send to back', 'chevronDown', 'sendToBack'],
] as const;

/**
 * Without a pressed point `at` is null: the list of things at that point is left out, and the
 * picture items are told that there is none.
 */
interface LayerActionsProps {
  selection: DomEditSelection;
  /** Where on the film it was pressed. */
  at?: Point | null;
}

/** The menu of what is chosen on the picture. */
export function LayerActions({ selection, at = null }: LayerActionsProps) {
  const keyLabel = useKeyLabel();
  const film = useFilm();
  const { edits } = film;
  // What is chosen besides `selection`. Group needs at least one of these and passes `selection`
  // first, then the others.
  const others = useStudio((studio) => studio.stageOthers);
  // A block on the whole timeline goes before the layer's own reason, which is only looked at when
  // the first is null or undefined. Items that get this value are blocked with a reason, while
  // Replace takes only a yes or no.
  const blocked = edits.timelineBlockReason() ?? selection.capabilities.reasonIfDisabled;
  return (
    <>
      <MenuItem icon={<Icon name="terminal" />} shortcut={keyLabel('promptToEdit')} onClick={() => promptToEdit()}>
        Prompt to edit
      </MenuItem>
      {(canRetype(selection) || areCaptions(selection)) && (
        <MenuItem icon={<Icon name="edit" />} blocked={blocked} onClick={() => stageAsks.tell('retype')}>
          Retype
        </MenuItem>
      )}
      {areCaptions(selection) && (
        <MenuItem icon={<Icon name="captions" />} onClick={() => showInShelf('captions')}>
          Caption style
        </MenuItem>
      )}
      {(selection.tagName === 'img' || selection.tagName === 'video') && (
        <Replace selection={selection} disabled={!!blocked} />
      )}
      <PictureItems selection={selection} blocked={blocked} at={at} />
      {!areCaptions(selection) && (
        <MenuItem icon={<Icon name="crop" />} blocked={blocked} onClick={() => stageAsks.tell('crop')}>
          Crop
        </MenuItem>
      )}
      <KeyframeItem selection={selection} blocked={blocked} />
      <MenuSeparator />
      {stackingSteps.map(([action, label, icon, key]) => (
        <MenuItem
          key={action}
          icon={<Icon name={icon} />}
          shortcut={keyLabel(key)}
          blocked={blocked}
          onClick={() => restackChosen(film, action, 'button')}
        >
          {label}
        </MenuItem>
      ))}
      {at && <ThingsHere at={at} />}
      {others.length > 0 && (
        <MenuItem
          icon={<Icon name="layers" />}
          blocked={blocked}
          onClick={() => edits.groupSelection([selection, ...others])}
        >
          Group
        </MenuItem>
      )}
      {'vna-group' in selection.dataAttributes && (
        <MenuItem icon={<Icon name="layers" />} blocked={blocked} onClick={() => edits.ungroupSelection(selection)}>
          Ungroup
        </MenuItem>
      )}
      <MenuSeparator />
      <MenuItem icon={<Icon name="copy" />} onClick={() => void copyRequest(selection, film)}>
        Copy for another agent
      </MenuItem>
      <MenuItem
        icon={<Icon name="trash" />}
        tone="danger"
        shortcut={showCombo('Backspace')}
        onClick={edits.onDeleteSelection}
      >
        Delete
      </MenuItem>
    </>
  );
}

/** Says which it would do: there may be a keyframe at the playhead. */
function KeyframeItem({ blocked, selection }: { selection: DomEditSelection; blocked: string | null | undefined }) {
  const keyLabel = useKeyLabel();
  const { animation } = useFilm();
  // Starts as 'none', so the item offers to add until the answer is there. 'end' is a keyframe
  // too: the label then speaks of removing, but the item is blocked with `PATH_ENDS`, unless a
  // more general block already gives its reason.
  const [here, setHere] = useState<'none' | 'removable' | 'end'>('none');
  useEffect(() => {
    // The answer can come after the menu has closed or another layer was chosen. The cleanup sets
    // this flag, so a late answer for the old selection does not overwrite the state of the new
    // one.
    let isOver = false;
    animation.keyframeHere(selection).then(
      (found) => isOver || setHere(found),
      (failure: unknown) => console.warn('[keyframes]', failure),
    );
    return () => void (isOver = true);
  }, [animation, selection]);
  return (
    <MenuItem
      icon={<Icon name="keyframe" />}
      shortcut={keyLabel('addKeyframe')}
      blocked={blocked ?? (here === 'end' ? PATH_ENDS : undefined)}
      onClick={() => animation.toggleKeyframe(selection)}
    >
      {here !== 'none' ? 'Remove the keyframe here' : 'Add a keyframe here'}
    </MenuItem>
  );
}

/**
 * Upper limit for the files listed in the submenu. With 30 others the first 12 are shown, and the
 * rest can still be reached by way of the disk item.
 */
const MOST_OFFERED = 12;

function Replace({ selection, disabled }: { selection: DomEditSelection; disabled: boolean }) {
  const film = useFilm();
  const [options, setOptions] = useState<ReplaceOptions | null>(null);
  // `void` makes the effect return undefined; React would otherwise be handed the promise where it
  // expects a cleanup function.
  useEffect(() => void film.replace.options(selection).then(setOptions), [film, selection]);
  // The file already in use is not offered as its own replacement. Until the options have loaded
  // this is an empty list, and the submenu holds only the item for the disk.
  const others = options?.files.filter(({ path }) => path !== options.current) ?? [];
  return (
    <Submenu icon={<Icon name="image" />} label="Replace with" disabled={disabled}>
      {others.slice(0, MOST_OFFERED).map((file) => (
        <MenuItem key={file.path} onClick={() => replaceMedia(film, selection, file.path, file)}>
          {file.name}
        </MenuItem>
      ))}
      <MenuItem onClick={() => replaceMedia(film, selection, 'disk')}>From disk…</MenuItem>
    </Submenu>
  );
}
