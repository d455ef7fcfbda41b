/**
 * Transitions that a film's own script builds. A label on its timeline tells of each, as `vna:transition:FROM:TO:NAME`,
 * where `FROM` and `TO` are clips.
 */
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';

type Named = Pick<TimelineElement, 'domId' | 'vnaId'>;

const nameOf = ({ domId, vnaId }: Named) => (domId ?? vnaId ?? 'clip').replaceAll(/[^\p{L}\p{N}_-]+/gu, '-');

export const transitionLabel = (from: Named, to: Named, name: string): string =>
  ['vna:transition', nameOf(from), nameOf(to), name].join(':');

/** Answers the name of the transition that leads to a clip. */
export function builtTransitions(labels: readonly string[]): (to: Named) => string | undefined {
  const names = new Map(
    labels.flatMap((label) => {
      const [, to, name] = /^vna:transition:[^:]*:([^:]+):(.+)$/.exec(label) ?? [];
      return to && name ? [[to, name] as const] : [];
    }),
  );
  return (to) => names.get(nameOf(to));
}
