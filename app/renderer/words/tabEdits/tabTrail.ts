import { FIRST_RULES } from '@vantora/core/words/script/planCuts.ts';
import type { SuggestedCut } from '@vantora/studio-contracts/bridge/areas/script.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { CutRules, PlannedCut } from '@vantora/studio-contracts/words/script.ts';
import { createStore, type StoreApi } from 'zustand/vanilla';

/** What the person has decided, and with which press. A kept one has taught a rule: `before` are those that held until then. */
type Decision = { cut: PlannedCut; press: number } & ({ kind: 'cut' } | { kind: 'kept'; before: CutRules });

export interface TabTrail {
  decisions: readonly Decision[];
  rules: CutRules;
  /** Ids of those whose cut is being written. */
  writing: readonly string[];
  /** What an agent expects. */
  batch: readonly SuggestedCut[];
  /** Labels of the person's own edits in the Script, the newest last. */
  byHand: readonly string[];
}

const trails = new Map<Folder, StoreApi<TabTrail>>();

/** For as long as the page lives. */
export function trailOf(project: Folder): StoreApi<TabTrail> {
  const known =
    trails.get(project) ??
    createStore<TabTrail>(() => ({ decisions: [], rules: FIRST_RULES, writing: [], batch: [], byHand: [] }));
  trails.set(project, known);
  return known;
}

/** An agent need not know more of them. */
const MOST_LABELS = 30;

export const noteEditByHand = (project: Folder, label: string): void =>
  trailOf(project).setState(({ byHand }) => ({ byHand: [...byHand, label].slice(-MOST_LABELS) }));
