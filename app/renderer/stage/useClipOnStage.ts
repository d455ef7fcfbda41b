import { useEffect, useRef, useState } from 'react';
import { keyOf } from '../studio/clipKey.ts';
import { useFilm } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { elementOfClip, elementWithId, readElement } from '../studio/layers/selectElement.ts';

/** What is chosen on the timeline is chosen on the picture too, also after the film was loaded anew. */
export function useClipOnStage(): void {
  const { player, picture } = useFilm();
  const selected = useStudio((studio) => studio.selectedElementId);
  const isFollowed = useStudio((studio) => studio.stageClip === studio.selectedElementId);
  const [page, setPage] = useState(0);
  const followed = useRef(0);
  useEffect(() => player.on('ready', () => setPage((count) => count + 1)), [player]);

  // An edit or an undo has changed its words or looks: the tools, and agents who ask, hear of it.
  useEffect(() => {
    async function readAgain() {
      const [link, { stageSelection: before, elements }] = [player.link(), useStudio.getState()];
      const found = link && before && (await readElement(link, before.handle, elements));
      const isNew = found && JSON.stringify(found.selection) !== JSON.stringify(before);
      if (isNew && useStudio.getState().stageSelection === before)
        useStudio.setState({ stageSelection: found.selection });
    }
    const stops = [picture.onShown(() => void readAgain()), player.on('timeline', () => void readAgain())];
    return () => stops.forEach((stop) => stop());
  }, [player, picture]);

  useEffect(() => {
    const link = player.link();
    const { elements, stageClip, stageSelection } = useStudio.getState();
    const isNewPage = followed.current !== page;
    followed.current = page;
    if (page === 0 || !link || (stageClip === selected && !isNewPage)) return;
    let late = false;

    async function find() {
      const clip = elements.find((element) => keyOf(element) === selected);
      // Inside its clip something else may be chosen; it has another handle in the new page.
      const inner = stageClip === selected ? stageSelection?.vnaId : undefined;
      const found = inner ? await elementWithId(link!, inner, elements) : null;
      return found ?? (clip ? elementOfClip(link!, clip, elements) : null);
    }
    void find().then((found) => {
      // The chosen clips stay as they are: only the picture follows.
      if (!late) useStudio.setState({ stageSelection: found?.selection ?? null, stageOthers: [], stageClip: selected });
    });
    return () => {
      late = true;
    };
  }, [player, selected, isFollowed, page]);
}
