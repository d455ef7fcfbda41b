import { create } from 'zustand';
import { currentProject, onProjectSwitch } from '../project/projectSession.ts';
import type { PathKeyed } from '../project/renames.ts';
import { navigateTo } from './navigateTo.ts';
import { useView, type NavigationTarget } from './viewStore.ts';

const kept = 50;

/** The views this window has shown; `at` is the one in front. */
const useHistory = create<{ views: NavigationTarget[]; at: number }>(() => ({ views: [{ kind: 'home' }], at: 0 }));

/** A walk under way, and what the page shows until it arrives. */
let walk: { shown: NavigationTarget } | undefined;

export function useCanGo(): { back: boolean; forward: boolean } {
  const at = useHistory((history) => history.at);
  const last = useHistory(({ views }) => views.length - 1);
  return { back: at > 0, forward: at < last };
}

/** Passes over what can no longer be shown, which leaves the history. */
export async function goThroughHistory(step: -1 | 1): Promise<void> {
  const from = useHistory.getState().at;
  const at = from + step;
  const target = useHistory.getState().views[at];
  if (!target) return noteView();
  useHistory.setState({ at });
  const visit = navigateTo(target);
  const own = (walk = { shown: viewNow() });
  const isThere = await visit;
  // The person has gone on meanwhile: nothing is taken away from where they are.
  if (walk !== own) return;
  walk = undefined;
  if (isThere) return noteView();
  useHistory.setState(({ views }) => withoutStep(views, at, from));
  return goThroughHistory(step);
}

function withoutStep(views: NavigationTarget[], gone: number, from: number) {
  const left = views.toSpliced(gone, 1);
  const at = from > gone ? from - 1 : from;
  // Its neighbours may be the same view: one step is enough for both.
  if (gone === 0 || !left[gone] || !isSame(left[gone - 1], left[gone])) return { views: left, at };
  return { views: left.toSpliced(gone, 1), at: at >= gone ? at - 1 : at };
}

export const viewsByPath: PathKeyed = {
  move(from, { path }) {
    const moved = (view: NavigationTarget) =>
      view.kind === 'project' && view.path === from ? { ...view, path } : view;
    useHistory.setState(({ views }) => ({ views: views.map(moved) }));
  },
};

export function followViews(): () => void {
  // One navigation touches several stores: only where it ends is a view.
  const noteSoon = () => queueMicrotask(noteView);
  const stops = [onProjectSwitch(noteSoon), useView.subscribe(noteSoon)];
  return () => stops.forEach((stop) => stop());
}

function viewNow(): NavigationTarget {
  const { settings, home } = useView.getState();
  const project = currentProject();
  return settings ?? (project ? { kind: 'project', path: project.path } : home);
}

function noteView() {
  const view = viewNow();
  const { views, at } = useHistory.getState();
  if (isSame(views[at], view)) {
    if (view.kind === 'settings') useHistory.setState({ views: views.with(at, view) });
    return;
  }
  if (walk && isSame(walk.shown, view)) return;
  walk = undefined;
  // The settings lie over a view: closed, they lead back to it.
  if (views[at]?.kind === 'settings' && isSame(views[at - 1], view)) {
    useHistory.setState({ at: at - 1 });
    return;
  }
  const next = [...views.slice(0, at + 1), view].slice(-kept);
  useHistory.setState({ views: next, at: next.length - 1 });
}

/** The settings are one view, whatever section they show. */
const keyOf = (view: NavigationTarget | undefined) => (view?.kind === 'settings' ? 'settings' : JSON.stringify(view));

function isSame(one: NavigationTarget | undefined, other: NavigationTarget | undefined) {
  return keyOf(one) === keyOf(other);
}
