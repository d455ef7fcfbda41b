import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { Point } from '@vantora/studio-contracts/units.ts';
import { failureSentence } from '../frame/reports.ts';
import { usePictureTools } from '../pictures/models/pictureTools.ts';
import { isDrawing, openPictureEditor } from '../pictures/pictureEdit.ts';
import { openCutOutOnFrame } from '../pictures/video/openCutOut.ts';
import { fileOf } from '../studio/clipKey.ts';
import type { Film } from '../studio/film.ts';
import { useFilm } from '../studio/FilmContext.ts';
import { clipClock } from '../studio/media/clipClock.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { useShownFile } from './useShownFile.ts';

/** How a picture lies in its element. */
const FIT = ['object-fit', 'object-position'];

/** Begins to cut something out of the chosen picture or video. `at`: the place on the film that shows what. */
type CutOut = (at: Point | null) => void;

/** Null: it is neither, or this computer cannot. */
export function useCutOut(selection: DomEditSelection): CutOut | null {
  const film = useFilm();
  const tools = usePictureTools();
  const shown = useShownFile(selection);
  const { boundingBox: frame, handle, selector, vnaId } = selection;
  if (!shown || !vnaId || isDrawing(shown.path)) return null;
  if (!(shown.kind === 'video' ? tools?.video : tools?.supported)) return null;
  const work = { project: film, assetPath: shown.path, target: { vnaId, ...(selector && { selector }), file: fileOf(selection) } }; // prettier-ignore
  if (shown.kind === 'image') return () => openPictureEditor({ ...work, verb: 'cutOut' });
  return (at) => {
    const times = playedTimes(film, vnaId);
    if (!times) return;
    const begin = async () => {
      const looks = at && (await film.player.link()?.request('computed-styles', handle, FIT));
      const [fit, position] = FIT.map((name) => looks?.[name]);
      const click = at && { x: at.x - frame.x, y: at.y - frame.y, frame, fit, position };
      await openCutOutOnFrame({ ...work, click, ...times });
    };
    begin().catch((failure: unknown) =>
      film.edits.onNotice(failureSentence(failure, "Couldn't open that frame"), 'error'),
    );
  };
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
