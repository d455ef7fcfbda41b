import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { ReactNode } from 'react';
import { create } from 'zustand';
import { kindOf } from './clipKind.ts';

/**
 * Whom the cameras of a talk show, with a small face for each, by the label that their clips have. Each camera has a row,
 * filled where it is on air: the timeline reads as a score.
 */
export const useCast = create<{ faces: Readonly<Record<string, ReactNode>> }>(() => ({ faces: {} }));

/** The label of a row that one camera has for itself. */
export function castOf(clips: readonly TimelineElement[]): string | undefined {
  const { faces } = useCast.getState();
  const label = clips[0]?.label ?? '';
  return label in faces && clips.every((clip) => clip.label === label && kindOf(clip) === 'video') ? label : undefined;
}
