import type { SetSlice } from './setSlice.ts';

export interface ToolsSlice {
  /** `comment` and `draw` point at things for the agent. */
  activeTool: 'select' | 'razor' | 'comment' | 'draw';
  snapping: boolean;
  /** Trims close the gap that they leave. */
  rippleEditEnabled: boolean;
  setTool: (tool: ToolsSlice['activeTool']) => void;
  setSnapping: (on: boolean) => void;
  setRippleEdit: (on: boolean) => void;
}

export const createToolsSlice = (set: SetSlice<ToolsSlice>): ToolsSlice => ({
  activeTool: 'select',
  snapping: true,
  rippleEditEnabled: false,
  setTool: (activeTool) => set({ activeTool }),
  setSnapping: (snapping) => set({ snapping }),
  setRippleEdit: (rippleEditEnabled) => set({ rippleEditEnabled }),
});
