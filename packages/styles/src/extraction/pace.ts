import type { StylePace, StyleStage } from '@vantora/studio-contracts/styles/savedStyle.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';

/** What one step of each stage usually takes. */
const stepSeconds: Record<StyleStage, Seconds> = { prep: 60, taste: 60, season: 45, plate: 60 };

export const firstPace = (): StylePace => ({
  stage: 'prep',
  plan: { prep: 1, taste: 0, season: 0, plate: 0 },
  done: 0,
  current: 1,
  since: Date.now(),
  details: 0,
});

/** Tells how far the taking of a style is, and how much there is to do. */
export function createPace(publish: (pace: StylePace) => void) {
  let pace = firstPace();
  const change = (next: Partial<StylePace>) => publish((pace = { ...pace, ...next }));
  return {
    /** How many steps the stages have, as far as that is known. */
    plan(steps: Partial<Record<StyleStage, number>>) {
      const plan = { ...pace.plan };
      for (const [stage, count] of Object.entries(steps) as [StyleStage, number][])
        plan[stage] = count * stepSeconds[stage];
      change({ plan });
    },
    found: (details: number) => change({ details }),
    async step<Result>(stage: StyleStage, work: () => Promise<Result>): Promise<Result> {
      change({ stage, current: stepSeconds[stage], since: Date.now() });
      const result = await work();
      change({ done: pace.done + pace.current, current: 0, since: Date.now() });
      return result;
    },
  };
}

export type Pace = ReturnType<typeof createPace>;
