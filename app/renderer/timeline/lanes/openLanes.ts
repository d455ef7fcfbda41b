import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { useEffect } from 'react';
import { create } from 'zustand';
import { readLayerAnimations } from '../../studio/animation/layerAnimations.ts';
import { fileOf, keyOf, targetOf } from '../../studio/clipKey.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import type { Film } from '../../studio/film.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { envelopeLanes, keyframeLanes, type ClipLane } from '../../studio/tracks/clipLanes.ts';

/** The lanes of the clips that are open, by clip key. */
export const useOpenLanes = create<{ lanes: ReadonlyMap<string, ClipLane[]> }>(() => ({ lanes: new Map() }));

async function lanesOf(film: Film, clip: TimelineElement): Promise<ClipLane[]> {
  const target = targetOf(clip);
  const html = target && (await film.picture.read(fileOf(clip)));
  return [...(target && html ? keyframeLanes(readLayerAnimations(html, target), clip) : []), ...envelopeLanes(clip)];
}

/** Keeps the open lanes as the film's files say. */
export function useLaneReader(): void {
  const film = useFilm();
  useEffect(() => {
    let turn = 0;
    const read = async () => {
      const mine = (turn += 1);
      const { elements, expandedClipIds } = useStudio.getState();
      const open = elements.filter((clip) => expandedClipIds.has(keyOf(clip)));
      if (open.length === 0 && useOpenLanes.getState().lanes.size === 0) return;
      const lanes = await Promise.all(open.map(async (clip) => [keyOf(clip), await lanesOf(film, clip)] as const));
      if (mine === turn) useOpenLanes.setState({ lanes: new Map(lanes) });
    };
    void read();
    const stops = [
      film.picture.onShown(() => void read()),
      useStudio.subscribe((now, before) => {
        if (now.elements !== before.elements || now.expandedClipIds !== before.expandedClipIds) void read();
      }),
    ];
    return () => {
      turn = Infinity;
      for (const stop of stops) stop();
    };
  }, [film]);
}
