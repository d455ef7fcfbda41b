/*
 * Adds rows to a file's menu according to its kind: videos get background removal and new voices,
 * pictures get the editing verbs and a way back to the original. The rows for removal and
 * restoring ask the desktop when they appear and again when the project or file changes, and drop
 * answers that come too late. Removal itself runs outside these components, so closing the menu
 * does not stop it.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import type { Restorable } from '@vantora/core/references/readReferences.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { PictureElement } from '@vantora/studio-contracts/media/pictureSelection.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { failureSentence } from '../frame/reports.ts';
import { RevoiceItems } from '../making/revoice/RevoiceItems.tsx';
import { useFilm } from '../studio/FilmContext.ts';
import {
  cancelRemoval,
  removalChoices,
  removeBackground,
  useIsRemoving,
  type RemovalChoice,
} from './background/removeBackground.ts';
import { useCanRemoveBackground } from './models/pictureTools.ts';
import { isDrawing, openPictureEditor } from './pictureEdit.ts';
import { pictureVerbs } from './pictureVerbs.data.ts';

/** What can be cut out of a file of the project, or taken off it, in the file's menu. */
export function PictureActions({ path, group }: { path: ProjectPath; group: 'create' | 'edit' }) {
  const film = useFilm();
  const kind = kindOf(path);
  // A hook cannot be skipped, so for other kinds it is called with undefined. For the same reason
  // the early returns stand below all hooks.
  const canRemove = useCanRemoveBackground(kind === 'image' || kind === 'video' ? kind : undefined);
  if (group !== 'edit') return null;
  if (kind === 'video')
    return (
      <>
        {canRemove && <RemovalItems path={path} />}
        <RevoiceItems path={path} />
      </>
    );
  if (!canRemove) return null;
  if (kind !== 'image' || isDrawing(path)) return null;
  return (
    <>
      <MenuSeparator />
      {pictureVerbs.map(({ verb, label, icon }) => (
        <MenuItem
          key={verb}
          icon={<Icon name={icon} />}
          onClick={() => openPictureEditor({ verb, project: film, assetPath: path })}
        >
          {label}
        </MenuItem>
      ))}
      <RestoreItem path={path} />
    </>
  );
}

/** Wherever the film shows what was made of a picture, it shows the picture itself again. */
function RestoreItem({ path }: { path: ProjectPath }) {
  const { path: projectId } = useFilm();
  const [places, setPlaces] = useState<readonly PictureElement[]>([]);
  useEffect(() => {
    // Set by the cleanup, so a slow answer for the former file cannot replace the places of the
    // present one.
    let late = false;
    desktop.media.list(projectId).then(
      (media) => {
        const restorable = media.find((one) => one.path === path)?.restorable as Restorable[] | undefined;
        // Renamed to the fields that `restoreOriginal` is given, so `restore` can spread a place
        // as it is. A file that is not listed, or has nothing to restore, yields an empty list and
        // no menu item.
        if (!late) setPlaces(restorable?.map(({ id, page }) => ({ vnaId: id, file: page })) ?? []);
      },
      (failure: unknown) => console.warn('[pictures]', failure),
    );
    return () => {
      late = true;
    };
  }, [projectId, path]);
  async function restore() {
    try {
      // One after the other: a failure ends the loop, and the places before it stay restored.
      for (const place of places) await desktop.image.restoreOriginal({ projectId, ...place });
    } catch (failure) {
      noticeChannel('media').showNotice(failureSentence(failure, "Couldn't put the original back"), 'error');
    }
  }
  if (places.length === 0) return null;
  return (
    <MenuItem icon={<Icon name="undo" />} onClick={() => void restore()}>
      Restore original
    </MenuItem>
  );
}

function RemovalItems({ path: file }: { path: ProjectPath }) {
  const { path: project } = useFilm();
  const removing = useIsRemoving(project, file);
  // Undefined means that the plan is still awaited; an empty list means that there is no way to
  // offer, and shows nothing.
  const [choices, setChoices] = useState<readonly RemovalChoice[]>();
  useEffect(() => {
    let late = false;
    // The `catch` stands before the `then`, so a plan that cannot be read arrives as null, for
    // which `removalChoices` still offers this computer.
    void desktop.media
      .removeBackgroundPlan(project, file)
      .catch(() => null)
      .then((plan) => late || setChoices(removalChoices(plan)));
    return () => {
      late = true;
    };
  }, [project, file]);
  // Asked before the choices, so a running removal can be cancelled without waiting for a plan.
  if (removing) return <MenuItem onClick={() => cancelRemoval(project, file)}>Cancel removing background</MenuItem>;
  if (!choices) return <MenuItem disabled>Checking removal cost…</MenuItem>;
  if (choices.length === 0) return null;
  return (
    <>
      <MenuSeparator />
      {choices.map(({ label, fact, cloud }) => (
        <MenuItem
          key={label}
          icon={<Icon name="removeBackground" />}
          shortcut={fact}
          onClick={() => void removeBackground({ project, file, target: null }, cloud)}
        >
          {label}
        </MenuItem>
      ))}
    </>
  );
}
