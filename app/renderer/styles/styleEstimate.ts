import type { StylePace, StyleStage } from '@vantora/studio-contracts/styles/savedStyle.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';

/** In their order, each with what the person reads meanwhile. */
const stages: Record<StyleStage, string> = {
  prep: 'Looking through the film',
  taste: 'Reading its type, colours and motion',
  season: 'Working out its rules',
  plate: 'Saving the style',
};

/** The longest stage tells its length only when it begins. */
const usualSeasonSeconds = 90;
/** Plans are hopeful. */
const caution = 1.15;

type Pace = Pick<StylePace, 'stage' | 'done' | 'current' | 'since'> & { plan: Partial<StylePace['plan']> };

/** How far the saving of a film's style is. A stage that overruns waits just before its end. */
export function estimateStyle({ stage, plan, done, current, since }: Pace, now: Epoch) {
  const work = done + Math.min(Math.max(0, (now - since) / 1000), 0.95 * current);
  let whole = 0;
  const fills = (Object.keys(stages) as StyleStage[]).map((name) => {
    const units = plan[name] || (name === 'season' ? usualSeasonSeconds : 0);
    const fill = units ? Math.min(1, Math.max(0, (work - whole) / units)) : Number(work >= whole);
    whole += units;
    return fill;
  });
  const left = Math.max(0, whole - work) * caution;
  const time = left < 60 ? 'Almost done' : `About ${Math.round(left / 60)} min left`;
  return { fills, percent: (work / whole) * 100, line: stages[stage], time };
}
