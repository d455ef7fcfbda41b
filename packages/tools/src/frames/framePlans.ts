import { momentOf } from '@vantora/runs/requests/readPointing.ts';
import { selectorsOf } from '../film/pickedCode.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { Bounds, Seconds } from '@vantora/studio-contracts/units.ts';

/** A moment of the film, and the elements to show there; none means all of it. */
export interface Shot {
  at: Seconds;
  selectors: string[];
}

/** One change of a run: a picture before and after it, and a second or so of film around it. */
export interface ChangePlan extends Shot {
  key: string;
  number: number;
  strip: { start: Seconds; frames: number };
}

export const stripFps = 8;
const mostChanges = 4;
const mostStripFrames = 12;

/** What a request has pointed at; nothing for one that is only words. */
export function requestShot(
  job: Pick<AgentJob, 'gestures' | 'mark' | 'moment' | 'playhead' | 'target'>,
): Shot | undefined {
  const { gestures = [], mark, playhead, target } = job;
  if (!target && !mark && !gestures.length && job.moment === undefined) return undefined;
  // A drawing is about what it covers, which no element's box tells.
  const isDrawn = Boolean(mark?.strokes?.length) || mark?.kind === 'circle';
  return { at: momentOf(job) ?? markedMoments(job)[0] ?? playhead ?? 0, selectors: isDrawn ? [] : selectorsOf(target) };
}

export const markedMoments = ({ gestures = [] }: Pick<AgentJob, 'gestures'>): Seconds[] => [
  ...new Set(gestures.flatMap(({ moment }) => moment ?? [])),
];

/** Edits of one scene, or of one element, are one change. */
export function changePlans({ log }: Pick<AgentJob, 'log'>): ChangePlan[] {
  const plans = new Map<string, ChangePlan>();
  for (const entry of log) {
    if (entry.kind !== 'edit' || !entry.frame || !entry.range) continue;
    const [key, [start, end]] = [entry.section?.key ?? entry.key, entry.range];
    const frames = Math.max(2, Math.min(mostStripFrames, Math.round((end - start) * stripFps)));
    const plan = plans.get(key) ?? {
      key,
      number: plans.size + 1,
      at: (start + end) / 2,
      selectors: [],
      strip: { start, frames },
    };
    plans.set(key, { ...plan, selectors: [...plan.selectors, entry.frame.selector] });
  }
  return [...plans.values()].slice(0, mostChanges);
}

export function unionOf(boxes: readonly (Bounds | null)[]): Bounds | undefined {
  const seen = boxes.filter((box) => box !== null);
  if (!seen.length) return undefined;
  const [left, top] = [Math.min(...seen.map((box) => box.left)), Math.min(...seen.map((box) => box.top))];
  const [right, bottom] = [
    Math.max(...seen.map((box) => box.left + box.width)),
    Math.max(...seen.map((box) => box.top + box.height)),
  ];
  return { left, top, width: right - left, height: bottom - top };
}
