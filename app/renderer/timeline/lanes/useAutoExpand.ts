import { useEffect } from 'react';
import { keyOf } from '../../studio/clipKey.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { useStudio } from '../../studio/store/studioStore.ts';

/**
 * Opens the lanes of the chosen clips as their sound or speed begins to change over time, so that one sees what was done. Once
 * for each: what the person folds stays folded.
 */
export function useAutoExpand(): void {
  const film = useFilm();
  useEffect(() => {
    const opened = new Set<string>();
    return useStudio.subscribe(({ elements, selectedElementIds, setFolded }, before) => {
      if (elements === before.elements) return;
      const still = new Set(before.elements.flatMap((clip) => (clip.automation ? [] : [keyOf(clip)])));
      const keys = elements
        .filter(({ automation }) => automation)
        .map(keyOf)
        .filter((key) => selectedElementIds.has(key) && still.has(key) && !opened.has(key));
      if (keys.length === 0) return;
      for (const key of keys) opened.add(key);
      setFolded('expandedClipIds', keys, true);
    });
  }, [film]);
}
