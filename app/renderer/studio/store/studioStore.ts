import { create } from 'zustand';
import { createAnimationSlice, type AnimationSlice } from './animationSlice.ts';
import { clipsAtRest, createClipsSlice, type ClipsSlice } from './clipsSlice.ts';
import { createSelectionSlice, selectionAtRest, type SelectionSlice } from './selectionSlice.ts';
import { createToolsSlice, type ToolsSlice } from './toolsSlice.ts';

type StudioState = ClipsSlice & SelectionSlice & ToolsSlice & AnimationSlice;

/**
 * What the page knows of the open film. One for the page. Where the film is and whether it plays is the player's: its
 * time moves with every frame and never passes through here.
 */
export const useStudio = create<StudioState>((set) => ({
  ...createClipsSlice(set),
  ...createSelectionSlice(set),
  ...createToolsSlice(set),
  ...createAnimationSlice(set),
}));

/** For another film. The person's tools stay. */
export function resetStudio(): void {
  useStudio.setState({ ...clipsAtRest, ...selectionAtRest, activeTool: 'select' });
}
