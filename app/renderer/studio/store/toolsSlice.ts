import type { SetSlice } from './setSlice.ts';

export interface ToolsSlice {
  /** `comment` and `draw` point at things for the agent. */
  activeTool: 'select' | 'razor' | 'comment' | 'draw';
  snapping: boolean;
  /** Trims close the gap that they leave. */
  rippleEditEnabled: boolean;
  /** A press on a clip chooses those that are linked to it as well. */
  linkedSelection: boolean;
  setTool: (tool: ToolsSlice['activeTool']) => void;
  setSnapping: (on: boolean) => void;
  setRippleEdit: (on: boolean) => void;
}

export const createToolsSlice = (set: SetSlice<ToolsSlice>): ToolsSlice => ({
  activeTool: 'select',
  snapping: true,
  rippleEditEnabled: false,
  linkedSelection: true,
  setTool: (activeTool) => set({ activeTool }),
  setSnapping: (snapping) => set({ snapping }),
  setRippleEdit: (rippleEditEnabled) => set({ rippleEditEnabled }),
});
