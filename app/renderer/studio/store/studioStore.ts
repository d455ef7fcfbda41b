import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { keyOf } from '../clipKey.ts';
import { useScale } from '../tracks/timelineScale.ts';
import { animationAtRest, createAnimationSlice, type AnimationSlice } from './animationSlice.ts';
import { clipsAtRest, createClipsSlice, type ClipsSlice } from './clipsSlice.ts';
import { createLanesSlice, lanesAtRest, type LanesSlice } from './lanesSlice.ts';
import { createSelectionSlice, selectionAtRest, type SelectionSlice } from './selectionSlice.ts';
import { createToolsSlice, toolsAtRest, type ToolsSlice } from './toolsSlice.ts';

type StudioState = ClipsSlice & SelectionSlice & ToolsSlice & AnimationSlice & LanesSlice;

/** The person's own, for all films and launches. */
const PREFERENCES = [
  'snapping',
  'rippleEditEnabled',
  'linkedSelection',
  'syncIndicatorsVisible',
  'autoKeyframeEnabled',
] as const;
const PLACE = 'vna-studio-preferences';

/**
 * What the page knows of the open film. One for the page. Where the film is and whether it plays is the player's: its
 * time moves with every frame and never passes through here.
 */
export const useStudio = create<StudioState>((set) => ({
  ...createClipsSlice(set),
  ...createSelectionSlice(set),
  ...createToolsSlice(set),
  ...createAnimationSlice(set),
  ...createLanesSlice(set),
  ...readPreferences(),
}));

useStudio.subscribe((now, before) => {
  if (PREFERENCES.every((name) => now[name] === before[name])) return;
  try {
    localStorage.setItem(PLACE, JSON.stringify(now, [...PREFERENCES]));
  } catch (failure) {
    console.warn('[preferences]', failure);
  }
});

// A keyframe that was chosen is one of what was chosen then.
useStudio.subscribe(({ selectedElementId, activeKeyframePct, selectKeyframes }, before) => {
  if (
    selectedElementId !== before.selectedElementId &&
    before.activeKeyframePct !== null &&
    activeKeyframePct === before.activeKeyframePct
  )
    selectKeyframes([]);
});

function readPreferences(): Partial<StudioState> {
  try {
    const stored = JSON.parse(localStorage.getItem(PLACE) ?? '{}') as Record<string, unknown>;
    return Object.fromEntries(
      PREFERENCES.flatMap((name) => (typeof stored[name] === 'boolean' ? [[name, stored[name]]] : [])),
    );
  } catch {
    return {};
  }
}

/** Chooses every clip that is on at a time and passes the test; the first of them is what the tools speak of. */
export function selectAtPlayhead(time: Seconds, passes: (clip: TimelineElement) => boolean = () => true): void {
  const { elements, select } = useStudio.getState();
  select(elements.filter((clip) => clip.start <= time && time < clip.start + clip.duration && passes(clip)).map(keyOf));
}

/** For another film, which is seen whole. The person's tools stay. */
export function resetStudio(): void {
  useScale.setState({ zoom: 'fit', anchor: null });
  useStudio.setState({
    ...clipsAtRest,
    ...selectionAtRest,
    ...animationAtRest,
    ...lanesAtRest,
    ...toolsAtRest,
  });
}
