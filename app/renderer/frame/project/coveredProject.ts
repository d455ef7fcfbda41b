import { PAGE_PHASE, type Opening } from '@vantora/studio-contracts/bridge/areas/launch.ts';
import { create } from 'zustand';
import { currentProject, onProjectSwitch } from './projectSession.ts';

/** Milliseconds after which the window shows what there is. */
const longest = 15_000;

/** The project that has come from outside the page, until its film can be seen. */
export const useCovered = create<{ opening: Opening | null }>(() => ({ opening: null }));

let uncoverNow: (() => void) | undefined;

export const uncover = (): void => uncoverNow?.();

/** For a project that has been brought here, and is the page's own now. */
export function coverArrived(): void {
  const project = currentProject();
  uncover();
  if (!project) return;
  useCovered.setState({ opening: { name: project.name, fraction: PAGE_PHASE } });
  const timer = setTimeout(uncover, longest);
  const stop = onProjectSwitch(({ reason }) => reason !== 'rename' && uncover());
  uncoverNow = () => {
    uncoverNow = undefined;
    clearTimeout(timer);
    stop();
    useCovered.setState({ opening: null });
  };
}

/** Never goes back. */
export function advanceCover(fraction: number): void {
  const { opening } = useCovered.getState();
  if (opening && fraction > opening.fraction) useCovered.setState({ opening: { ...opening, fraction } });
}
