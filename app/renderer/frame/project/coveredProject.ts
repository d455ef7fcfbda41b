import { create } from 'zustand';
import { currentProject, onProjectSwitch } from './projectSession.ts';

/** The project that has come from outside the page, by its id, until its film can be seen. */
export const useCovered = create<{ id: string | null }>(() => ({ id: null }));

/** A project that was on its way is shown from now on. */
export const coverCurrent = (): void => useCovered.setState({ id: currentProject()?.id ?? null });

export const uncover = (): void => useCovered.setState({ id: null });

/** Milliseconds in which the main process leads the page to a project that has arrived. */
const soon = 5_000;

/** For a project that the page is about to be led to. */
export function coverNext(): void {
  const stop = onProjectSwitch(({ reason }) => {
    if (reason === 'navigate') coverCurrent();
    end();
  });
  const timer = setTimeout(stop, soon);
  function end() {
    clearTimeout(timer);
    stop();
  }
}
