/*
 * Offers the menu items that work on the chosen layer's file, or nothing when the needed tool,
 * file or identity is missing. An image gets one item for each entry in `pictureVerbs`, which
 * opens the picture editor. A video goes on to cutting out an object, removing the background and,
 * where videos can be made, replacing it. Each action is told which element it is for.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { Point } from '@vantora/studio-contracts/units.ts';
import { useCreationKinds } from '../making/creationHistory.ts';
import { useBackgroundAsk } from '../pictures/background/newBackground.ts';
import { offerRemoval } from '../pictures/background/removeBackground.ts';
import { useCanRemoveBackground } from '../pictures/models/pictureTools.ts';
import { isDrawing, openPictureEditor } from '../pictures/pictureEdit.ts';
import { pictureVerbs } from '../pictures/pictureVerbs.data.ts';
import { fileOf } from '../studio/clipKey.ts';
import { useFilm } from '../studio/FilmContext.ts';
import { useCutOut } from './useCutOut.ts';
import { useShownFile } from './useShownFile.ts';

interface PictureItemsProps {
  selection: DomEditSelection;
  blocked: string | undefined;
  /** Where on the film it was pressed: what is there is marked from the start. */
  at: Point | null;
}

/** What can be cut out of the chosen picture or video, or taken off it. */
export function PictureItems({ selection, blocked, at }: PictureItemsProps) {
  const film = useFilm();
  const cutOut = useCutOut(selection);
  const shown = useShownFile(selection);
  const canRemove = useCanRemoveBackground(shown?.kind);
  const canMake = useCreationKinds().includes('video');
  const { vnaId, selector } = selection;
  // Past this line the file and `vnaId` are known to exist, which `target` and the handlers below
  // rely on. Drawings get no items, though they have a file.
  if (!canRemove || !shown || !vnaId || isDrawing(shown.path)) return null;
  const assetPath = shown.path;
  // Names the element for the edit that follows: its id, the source file it stands in and, only if
  // there is one, its selector. The key is left out rather than set to undefined.
  const target = { vnaId, ...(selector && { selector }), file: fileOf(selection) };
  if (shown.kind === 'image') {
    return pictureVerbs.map(({ verb, label, icon }) => (
      <MenuItem
        key={verb}
        icon={<Icon name={icon} />}
        blocked={blocked}
        onClick={() => openPictureEditor({ verb, project: film, assetPath, target })}
      >
        {label}
      </MenuItem>
    ));
  }
  // Only what is not an image gets here. Cutting out also needs `cutOut` to be there; it is given
  // the pressed point, or null when there was none, and the label changes to match.
  return (
    <>
      {cutOut && (
        <MenuItem icon={<Icon name="scissors" />} blocked={blocked} onClick={() => cutOut(at)}>
          {at ? 'Cut out object here' : 'Cut out…'}
        </MenuItem>
      )}
      <MenuItem
        icon={<Icon name="removeBackground" />}
        blocked={blocked}
        onClick={() => void offerRemoval({ project: film.path, file: assetPath, target })}
      >
        Remove background
      </MenuItem>
      {canMake && (
        <MenuItem icon={<Icon name="image" />} blocked={blocked} onClick={() => useBackgroundAsk.setState({ vnaId })}>
          Replace background…
        </MenuItem>
      )}
    </>
  );
}
