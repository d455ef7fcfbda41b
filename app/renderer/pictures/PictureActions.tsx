import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { useFilm } from '../studio/FilmContext.ts';
import {
  cancelRemoval,
  removalChoices,
  removeBackground,
  useIsRemoving,
  type RemovalChoice,
} from './background/removeBackground.ts';
import { usePictureTools } from './models/pictureTools.ts';
import { openPictureEditor } from './pictureEdit.ts';
import { pictureVerbs } from './pictureVerbs.data.ts';

/** What can be cut out of a file of the project, or taken off it, in the file's menu. */
export function PictureActions({ path, group }: { path: ProjectPath; group: 'create' | 'edit' }) {
  const film = useFilm();
  const tools = usePictureTools();
  const kind = kindOf(path);
  if (group !== 'edit' || !tools?.supported) return null;
  if (kind === 'video') return <RemovalItems path={path} />;
  if (kind !== 'image' || /\.svg$/i.test(path)) return null;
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
    </>
  );
}

function RemovalItems({ path: file }: { path: ProjectPath }) {
  const { path: project } = useFilm();
  const removing = useIsRemoving(project, file);
  const [choices, setChoices] = useState<readonly RemovalChoice[]>();
  useEffect(() => {
    let late = false;
    void desktop.media
      .removeBackgroundPlan(project, file)
      .catch(() => null)
      .then((plan) => late || setChoices(removalChoices(plan)));
    return () => {
      late = true;
    };
  }, [project, file]);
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
