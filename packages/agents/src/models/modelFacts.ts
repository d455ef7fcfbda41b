import type { EngineModel } from '@vantora/studio-contracts/agents/engineList.ts';

import { fieldsOf, parseObject, textOf } from '../parsers/parser.ts';

/** The texts of a list, or of one field of its records. */
export function textsOf(list: unknown, field?: string): string[] {
  const items: unknown[] = Array.isArray(list) ? list : [];
  return items.map((item) => textOf(field ? fieldsOf(item)?.[field] : item)).filter(Boolean);
}

/** The first of these efforts that the model has. */
export function offeredDefault(offered: readonly string[], ...efforts: unknown[]): Pick<EngineModel, 'defaultEffort'> {
  const defaultEffort = efforts.map(textOf).find((effort) => offered.includes(effort));
  return defaultEffort ? { defaultEffort } : {};
}

const namedPicks = [
  { name: 'Quick', id: 'sonnet', effort: 'medium' },
  { name: 'Best', id: 'opus', effort: 'high' },
];

/** Choices for those who do not know the models by name. `settings` may move each to another model that is listed. */
export function modelPicks(settings: unknown, models: readonly EngineModel[]): typeof namedPicks {
  const given = typeof settings === 'string' ? parseObject(settings) : fieldsOf(settings);
  const picks = namedPicks.map((pick) => {
    const { effort, model } = fieldsOf(given?.[pick.name.toLowerCase()]) ?? {};
    const listed = models.find(({ effortOptions, id }) => id === model && effortOptions.includes(textOf(effort)));
    return listed ? { ...pick, id: listed.id, effort: textOf(effort) } : pick;
  });
  return new Set(picks.map(({ id }) => id)).size < picks.length ? namedPicks : picks;
}
