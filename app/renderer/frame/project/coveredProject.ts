import { create } from 'zustand';
import { currentProject, onProjectSwitch } from './projectSession.ts';

/** The project that has come from outside the page, by its id, until its film can be seen. */
export const useCovered = create<{ id: string | null }>(() => ({ id: null }));

/** For a project that has been brought here. A slow page may not show it yet. */
export function coverArrived(): void {
  const project = currentProject();
  if (project) useCovered.setState({ id: project.id });
  else coverNext();
}

export const uncover = (): void => useCovered.setState({ id: null });

/** Milliseconds in which the main process leads the page to a project that has arrived. */
const soon = 15_000;

/** For a project that the page is about to be led to. */
export function coverNext(): void {
  const stop = onProjectSwitch(({ reason, to }) => {
    if (to && reason === 'navigate') useCovered.setState({ id: to.id });
    end();
  });
  const timer = setTimeout(stop, soon);
  function end() {
    clearTimeout(timer);
    stop();
  }
}
