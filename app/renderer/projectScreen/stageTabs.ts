import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import type { PathKeyed } from '../frame/project/renames.ts';
import type { Film } from '../studio/film.ts';
import type { EnteredScene } from '../studio/filmState.ts';

/** Scenes that the person has opened, by project; they stay beside the film until they are closed. */
export const useStageTabs = create<Record<Folder, readonly EnteredScene[]>>(() => ({}));

/** A scene gets its tab when it is first shown, and then the name that it has by now. */
export function followStageTabs({ path, store }: Pick<Film, 'path' | 'store'>): () => void {
  return store.subscribe(({ scene }, before) => {
    if (!scene || scene === before.scene) return;
    const tabs = useStageTabs.getState()[path] ?? [];
    const isKnown = tabs.some((tab) => tab.path === scene.path);
    const next = isKnown ? tabs.map((tab) => (tab.path === scene.path ? scene : tab)) : [...tabs, scene];
    useStageTabs.setState({ [path]: next });
  });
}

export function closeStageTab(film: Pick<Film, 'path' | 'show' | 'store'>, page: ProjectPath): void {
  if (film.store.getState().scene?.path === page) film.show(null);
  const tabs = useStageTabs.getState()[film.path] ?? [];
  useStageTabs.setState({ [film.path]: tabs.filter((tab) => tab.path !== page) });
}

export const stageTabsByPath: PathKeyed = {
  move(from, { path: to }) {
    const { [from]: tabs = [], ...others } = useStageTabs.getState();
    useStageTabs.setState({ ...others, [to]: tabs }, true);
  },
};

/** Screen pixels that a tab takes besides its letters, and for each of them. */
const TAB = { frame: 44, letter: 7 };
const MORE = 64;

/** Splits the tabs into those that fit and those for the menu. The shown one is always in sight. */
export function fitTabs<Tab extends { path: ProjectPath; label: string }>(
  tabs: readonly Tab[],
  room: number,
  shown: ProjectPath | undefined,
): [inSight: Tab[], rest: Tab[]] {
  const widthOf = ({ label }: Tab) => TAB.frame + label.length * TAB.letter;
  const sum = (some: readonly Tab[]) => some.reduce((width, tab) => width + widthOf(tab), 0);
  if (sum(tabs) <= room) return [[...tabs], []];
  const inSight = tabs.filter((tab) => tab.path === shown);
  for (const tab of tabs) {
    if (tab.path !== shown && sum([...inSight, tab]) <= room - MORE) inSight.push(tab);
  }
  return [tabs.filter((tab) => inSight.includes(tab)), tabs.filter((tab) => !inSight.includes(tab))];
}
