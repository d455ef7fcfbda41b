/*
 * Fills two stores from the film: the full lanes of what is unfolded, and one lane of all
 * keyframes for each moving clip of the page. The hook reads once when it mounts, again when the
 * picture reports that it is shown, and whenever the elements or a set of expanded ids are
 * replaced in the studio store. Open lanes are read asynchronously and guarded by a turn number,
 * while the keyframes of the page wait for an idle moment.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { useEffect } from 'react';
import { create } from 'zustand';
import { readLayerAnimations } from '../../studio/animation/layerAnimations.ts';
import { fileOf, keyOf, targetOf } from '../../studio/clipKey.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import type { Film } from '../../studio/film.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { groupsOf } from '../../studio/tracks/audioGroups.ts';
import { isHeard } from '../../studio/tracks/clipKind.ts';
import { allKeyframes, envelopeLanes, groupKey, keyframeLanes, type ClipLane } from '../../studio/tracks/clipLanes.ts';
import { rowsOf } from '../../studio/tracks/trackRows.ts';

/** The lanes of the clips and groups that are open, by their key. */
export const useOpenLanes = create<{ lanes: ReadonlyMap<string, ClipLane[]> }>(() => ({ lanes: new Map() }));

/**
 * Keyframe lanes need both a target and the text of the clip's file; where one is lacking, a clip
 * that is heard still gets its envelopes.
 */
async function lanesOf(film: Film, clip: TimelineElement): Promise<ClipLane[]> {
  const target = targetOf(clip);
  const html = target && (await film.picture.read(fileOf(clip)));
  return [
    ...(target && html ? keyframeLanes(readLayerAnimations(html, target), clip) : []),
    ...(isHeard(clip) ? envelopeLanes(clip) : []),
  ];
}

type KeyframesLane = Extract<ClipLane, { kind: 'keyframes' }>;

/** All keyframes of each clip of the page that moves, as its closed face shows them. */
export const useClipKeyframes = create<{ clips: ReadonlyMap<string, KeyframesLane> }>(() => ({ clips: new Map() }));

/** The script is read once for all of them, while nothing else is to be done. */
function readClipKeyframes(film: Film): void {
  const html = film.picture.pageKnown();
  const page = film.store.getState().scene?.path ?? FILM_PAGE;
  const found = useStudio.getState().elements.flatMap((clip) => {
    // The text at hand is that of one page, so clips from other files are passed over: their
    // targets would be looked up in the wrong source.
    const target = fileOf(clip) === page ? targetOf(clip) : undefined;
    const lane = target && html ? allKeyframes(readLayerAnimations(html, target), clip) : undefined;
    return lane ? [[keyOf(clip), lane] as const] : [];
  });
  const { clips } = useClipKeyframes.getState();
  // The pairs are built anew on each pass, so they are compared by content; otherwise each pass
  // would wake the store's readers for nothing. The order of clips counts as content too.
  if (JSON.stringify(found) !== JSON.stringify([...clips])) useClipKeyframes.setState({ clips: new Map(found) });
}

/** Keeps the open lanes as the film's files say. */
export function useLaneReader(): void {
  const film = useFilm();
  useEffect(() => {
    let turn = 0;
    let idle = 0;
    const read = async () => {
      // Reads may end out of order. If read 1 still waits for a file when read 2 begins, it finds
      // 1 against a turn of 2 and drops its result.
      const mine = (turn += 1);
      // A burst of changes leaves one idle pass waiting, not one for each change.
      cancelIdleCallback(idle);
      idle = requestIdleCallback(() => readClipKeyframes(film), { timeout: 2_000 });
      const { elements, expandedClipIds, expandedLaneOwnerIds } = useStudio.getState();
      const open = elements.filter((clip) => expandedClipIds.has(keyOf(clip)));
      const groups = expandedLaneOwnerIds.size > 0 ? groupsOf(rowsOf(elements)) : [];
      const groupLanes = groups.flatMap((group) =>
        expandedLaneOwnerIds.has(group.id) ? [[groupKey(group.id), envelopeLanes(group)] as const] : [],
      );
      // Nothing is open and nothing is stored, so there is nothing to clear. When the last lane
      // has just been folded, the stored map is not empty and the read goes on to replace it with
      // an empty one.
      if (open.length + groupLanes.length === 0 && useOpenLanes.getState().lanes.size === 0) return;
      const lanes = await Promise.all(open.map(async (clip) => [keyOf(clip), await lanesOf(film, clip)] as const));
      if (mine === turn) useOpenLanes.setState({ lanes: new Map([...lanes, ...groupLanes]) });
    };
    void read();
    const stops = [
      film.picture.onShown(() => void read()),
      useStudio.subscribe((now, before) => {
        if (
          now.elements !== before.elements ||
          now.expandedClipIds !== before.expandedClipIds ||
          now.expandedLaneOwnerIds !== before.expandedLaneOwnerIds
        )
          void read();
      }),
    ];
    return () => {
      // No turn a read has taken equals Infinity, so one still waiting for files cannot write
      // after the unmount.
      turn = Infinity;
      cancelIdleCallback(idle);
      for (const stop of stops) stop();
    };
  }, [film]);
}
