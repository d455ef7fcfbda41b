/*
 * Folds a clip's lanes if they are open and unfolds them if not, going by the store at the moment
 * of the call.
 */
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { keyOf } from '../../studio/clipKey.ts';
import { useStudio } from '../../studio/store/studioStore.ts';

export function toggleLanes(clip: TimelineElement): void {
  const { expandedClipIds, setFolded } = useStudio.getState();
  setFolded('expandedClipIds', [keyOf(clip)], !expandedClipIds.has(keyOf(clip)));
}
