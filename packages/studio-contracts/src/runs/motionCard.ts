import type { ProjectPath } from '../units.ts';

/** The moves that the chat can play on a card's small stages. */
export const MOTION_MOVES = ['rise', 'fade', 'slide', 'drop', 'pop', 'zoom', 'wipe', 'blur', 'type', 'split'] as const;
export const MOTION_TRIGGERS = ['enter', 'exit', 'emphasis'] as const;

/** Ways in which something could move, for the person to choose from. */
export interface MotionCard {
  title: string;
  /** `id`: the move that is played. `prompt`: the request that choosing it sends. */
  options: { id: (typeof MOTION_MOVES)[number]; name: string; line: string; prompt: string }[];
  trigger?: (typeof MOTION_TRIGGERS)[number];
  /** What is moved. */
  asset?: { kind: 'text'; lines: string[] } | { kind: 'image' | 'video'; path: ProjectPath };
}
