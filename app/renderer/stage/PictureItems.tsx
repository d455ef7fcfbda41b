import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { Point } from '@vantora/studio-contracts/units.ts';
import { failureSentence } from '../frame/reports.ts';
import { useCreationKinds } from '../making/creationHistory.ts';
import { useBackgroundAsk } from '../pictures/background/newBackground.ts';
import { offerRemoval } from '../pictures/background/removeBackground.ts';
import { useCanRemoveBackground, usePictureTools } from '../pictures/models/pictureTools.ts';
import { openPictureEditor } from '../pictures/pictureEdit.ts';
import { pictureVerbs } from '../pictures/pictureVerbs.data.ts';
import { openCutOutOnFrame } from '../pictures/video/openCutOut.ts';
import { fileOf } from '../studio/clipKey.ts';
import type { Film } from '../studio/film.ts';
import { useFilm } from '../studio/FilmContext.ts';
import { clipClock } from '../studio/media/clipClock.ts';
import { useStudio } from '../studio/store/studioStore.ts';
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
  const tools = usePictureTools();
  const shown = useShownFile(selection);
  const canRemove = useCanRemoveBackground(shown?.kind);
  const canMake = useCreationKinds().includes('video');
  const { vnaId, selector } = selection;
  if (!canRemove || !shown || !vnaId) return null;
  const assetPath = shown.path;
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
  const cutOut = () => {
    const times = playedTimes(film, vnaId);
    if (!times) return;
    const { boundingBox: frame, computedStyles } = selection;
    const click = at && { x: at.x - frame.x, y: at.y - frame.y, frame, fit: computedStyles['object-fit'] };
    openCutOutOnFrame({ project: film, assetPath, target, click, ...times }).catch((failure: unknown) =>
      film.edits.onNotice(failureSentence(failure, "Couldn't open that frame"), 'error'),
    );
  };
  return (
    <>
      {tools?.video && (
        <MenuItem icon={<Icon name="scissors" />} blocked={blocked} onClick={cutOut}>
          Cut out…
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

/** What a clip plays of its recording, and what of it is seen now. */
function playedTimes({ player }: Pick<Film, 'player'>, vnaId: string) {
  const clip = useStudio.getState().elements.find((element) => element.vnaId === vnaId);
  if (!clip) return null;
  const { sourceOf } = clipClock(clip);
  return {
    range: { start: sourceOf(0), end: sourceOf(clip.duration) },
    clickTime: sourceOf(player.playhead.time() - clip.start),
  };
}
