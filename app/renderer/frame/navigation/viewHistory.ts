import { create } from 'zustand';
import { currentProject, onProjectSwitch } from '../project/projectSession.ts';
import type { PathKeyed } from '../project/renames.ts';
import { navigateTo } from './navigateTo.ts';
import { useView, type NavigationTarget } from './viewStore.ts';

const kept = 50;

/** The views this window has shown; `at` is the one in front. */
const useHistory = create<{ views: NavigationTarget[]; at: number }>(() => ({ views: [{ kind: 'home' }], at: 0 }));

let travelling = false;

export function useCanGo(): { back: boolean; forward: boolean } {
  const at = useHistory((history) => history.at);
  const last = useHistory(({ views }) => views.length - 1);
  return { back: at > 0, forward: at < last };
}

export async function goThroughHistory(step: -1 | 1): Promise<void> {
  const { views, at } = useHistory.getState();
  const target = views[at + step];
  if (!target || travelling) return;
  travelling = true;
  try {
    // A project that cannot be opened leaves the history: it would bar the way to all that lies behind it.
    if (await navigateTo(target)) useHistory.setState({ at: at + step });
    else useHistory.setState(({ views: now }) => ({ views: now.toSpliced(at + step, 1), at: Math.min(at, at + step) }));
  } finally {
    travelling = false;
    noteView();
  }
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

function noteView() {
  if (travelling) return;
  const { settings, home } = useView.getState();
  const project = currentProject();
  const view: NavigationTarget = settings ?? (project ? { kind: 'project', path: project.path } : home);
  const { views, at } = useHistory.getState();
  if (isSame(views[at], view)) return;
  const next = [...views.slice(0, at + 1), view].slice(-kept);
  useHistory.setState({ views: next, at: next.length - 1 });
}

function isSame(one: NavigationTarget | undefined, other: NavigationTarget) {
  return JSON.stringify(one) === JSON.stringify(other);
}
