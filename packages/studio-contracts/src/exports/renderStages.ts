/** What an export goes through, each stage with its part of the whole, in percent. */
export const RENDER_STAGES = [
  { key: 'prepare', label: 'Preparing', from: 0, to: 6 },
  { key: 'capture', label: 'Rendering', from: 6, to: 94 },
  { key: 'encode', label: 'Encoding', from: 94, to: 97 },
  { key: 'assemble', label: 'Finishing', from: 97, to: 99 },
  { key: 'save', label: 'Saving', from: 99, to: 100 },
] as const;

export type RenderStage = (typeof RENDER_STAGES)[number];
export type RenderStageKey = RenderStage['key'];

/** Begins the stage text while the project's videos are read, before the first picture. */
export const READING_LABEL = 'Reading your videos';

export function stageOf(key: RenderStageKey): RenderStage {
  return RENDER_STAGES.find((stage) => stage.key === key)!;
}

export function stageAt(percent: number): RenderStage {
  return RENDER_STAGES.findLast(({ from }) => percent >= from) ?? RENDER_STAGES[0];
}

/** The percent of the whole at which a stage is that far. */
export function percentIn(key: RenderStageKey, fraction: number): number {
  const { from, to } = stageOf(key);
  return from + Math.min(1, Math.max(0, fraction)) * (to - from);
}
