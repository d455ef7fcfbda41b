import type { SetSlice } from './setSlice.ts';

/** What a press means. `comment` and `draw` point at things for the agent. */
export type PreviewTool = 'select' | 'comment' | 'draw';

export interface ToolsSlice {
  /** What a press on a clip does, while `toolOverTimeline` answers `select`. */
  activeTool: 'select' | 'razor';
  /** In hand over the picture. */
  previewTool: PreviewTool;
  /** In hand over the timeline, where that differs. Read it through `toolOverTimeline`. */
  timelineTool: PreviewTool | null;
  /** Why a tool cannot be taken now, as a sentence. */
  toolsOff: Readonly<Partial<Record<PreviewTool, string>>>;
  snapping: boolean;
  /** Trims close the gap that they leave. */
  rippleEditEnabled: boolean;
  /** A press on a clip chooses those that are linked to it as well. */
  linkedSelection: boolean;
  /** A sound that has come away from its picture says by how much. */
  syncIndicatorsVisible: boolean;
  setTool: (tool: ToolsSlice['activeTool']) => void;
  /** Taken over the timeline, a tool is in hand only there; but a comment may be about anything. */
  takeTool: (tool: PreviewTool, over?: 'picture' | 'timeline') => void;
  /** One that is in hand is laid down. Null: it can be taken again. */
  setToolOff: (tool: Exclude<PreviewTool, 'select'>, reason: string | null) => void;
  setSnapping: (on: boolean) => void;
  setRippleEdit: (on: boolean) => void;
}

export const toolsAtRest = { activeTool: 'select', previewTool: 'select', timelineTool: null } as const;

export const createToolsSlice = (set: SetSlice<ToolsSlice>): ToolsSlice => ({
  ...toolsAtRest,
  toolsOff: {},
  snapping: true,
  rippleEditEnabled: false,
  linkedSelection: true,
  syncIndicatorsVisible: true,
  setTool: (activeTool) => set({ activeTool, ...(activeTool === 'razor' && { timelineTool: 'select' }) }),
  takeTool: (tool, over = 'picture') =>
    set((now) => {
      if (now.toolsOff[tool]) return now;
      const isThereAlone = over === 'timeline' && tool !== 'comment';
      return isThereAlone ? { activeTool: 'select', timelineTool: tool } : { ...toolsAtRest, previewTool: tool };
    }),
  setToolOff: (tool, reason) =>
    set((now) => {
      const { [tool]: before = null, ...toolsOff } = now.toolsOff;
      if (before === reason) return now;
      if (reason === null) return { toolsOff };
      return {
        toolsOff: { ...toolsOff, [tool]: reason },
        ...(now.previewTool === tool && { previewTool: 'select' }),
        ...(now.timelineTool === tool && { timelineTool: null }),
      };
    }),
  setSnapping: (snapping) => set({ snapping }),
  setRippleEdit: (rippleEditEnabled) => set({ rippleEditEnabled }),
});

export const toolOverTimeline = ({
  previewTool,
  timelineTool,
}: Pick<ToolsSlice, 'previewTool' | 'timelineTool'>): PreviewTool => timelineTool ?? previewTool;
