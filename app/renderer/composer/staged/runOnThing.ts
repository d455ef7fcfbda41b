import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isActive } from '@vantora/studio-contracts/runs/jobState.ts';
import { selectorsOf } from './chosenThing.ts';

/** The things that a request names, wherever it does so. */
export const selectorsOfRun = ({ gestures = [], target }: Pick<AgentJob, 'gestures' | 'target'>): string[] => [
  ...new Set([target, ...gestures.map((gesture) => gesture.target)].flatMap(selectorsOf)),
];

/** The first request under way that is about one of these. */
export const runOnThing = (runs: Iterable<AgentJob>, selectors: readonly string[]): AgentJob | undefined =>
  [...runs].find((job) => isActive(job) && selectorsOfRun(job).some((selector) => selectors.includes(selector)));
