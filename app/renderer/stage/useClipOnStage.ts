import { useEffect, useState } from 'react';
import { keyOf } from '../studio/clipKey.ts';
import { useFilm } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { elementOfClip, elementWithId } from './selectElement.ts';

/** What is chosen on the timeline is chosen on the picture too, also after the film was loaded anew. */
export function useClipOnStage(): void {
  const { player } = useFilm();
  const selected = useStudio((studio) => studio.selectedElementId);
  const [page, setPage] = useState(0);
  useEffect(() => player.on('ready', () => setPage((count) => count + 1)), [player]);

  useEffect(() => {
    const link = player.link();
    const { elements, stageClip, stageSelection, selectOnStage } = useStudio.getState();
    if (page === 0 || !link) return;
    let late = false;
    const follow = async () => {
      const clip = elements.find((element) => keyOf(element) === selected);
      // Inside its clip something else may be chosen; it has another handle in the new page.
      const inner = stageClip === selected && stageSelection?.vnaId;
      const found =
        (inner && (await elementWithId(link, inner, elements))) ||
        (clip && (await elementOfClip(link, clip, elements)));
      if (!late && useStudio.getState().selectedElementId === selected) selectInClip(found?.selection ?? null);
    };
    const selectInClip = (selection: typeof stageSelection) => {
      // Several clips stay chosen; only the picture follows the primary one.
      if (useStudio.getState().selectedElementIds.size > 1)
        useStudio.setState({ stageSelection: selection, stageClip: selected });
      else if (selected !== null) selectOnStage(selection, selected);
      else if (stageClip !== null) selectOnStage(null, null);
    };
    void follow();
    return () => {
      late = true;
    };
  }, [player, selected, page]);
}
