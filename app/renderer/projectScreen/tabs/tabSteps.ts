/** The tabs that were shown, to walk back and forth along. */
export interface TabSteps {
  steps: readonly string[];
  at: number;
}

export function noteStep(walk: TabSteps, id: string): TabSteps {
  return walk.steps[walk.at] === id ? walk : { steps: [...walk.steps.slice(0, walk.at + 1), id], at: walk.at + 1 };
}

/** One step on; tabs that were closed meanwhile are passed over. Null where there is none. */
export function takeStep({ steps, at }: TabSteps, way: -1 | 1, open: readonly string[]): TabSteps | null {
  for (let to = at + way; steps[to] !== undefined; to += way) {
    if (open.includes(steps[to]!) && steps[to] !== steps[at]) return { steps, at: to };
  }
  return null;
}
