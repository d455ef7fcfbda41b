import type { Seconds } from '@vantora/studio-contracts/units.ts';
import type { ScriptBlock } from '@vantora/studio-contracts/words/script.ts';
import { useEffect, useEffectEvent, useRef } from 'react';
import { useFilm } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';

/** The Script opens where the film stands, and goes to a speaking clip that is selected elsewhere. */
export function useFocusedClip(blocks: readonly ScriptBlock[], show: (time: Seconds | undefined) => void): void {
  const { player } = useFilm();
  const selected = useStudio(({ selectedElementId }) => selectedElementId);
  const isOpened = useRef(false);
  const look = useEffectEvent((key: string | null) => {
    const clip = blocks.find((block) => block.key === key);
    const time = player.playhead.time();
    const isElsewhere = clip !== undefined && (time < clip.start || time > clip.end);
    if (isOpened.current && (!isElsewhere || player.store.getState().playing)) return;
    isOpened.current = true;
    show(isElsewhere ? clip.start : undefined);
  });
  useEffect(() => {
    // Paragraphs are drawn on demand, which cannot be done while React is at work.
    const request = requestAnimationFrame(() => look(selected));
    return () => cancelAnimationFrame(request);
  }, [selected]);
}
