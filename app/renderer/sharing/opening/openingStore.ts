import type { ShareOpening } from '@vantora/studio-contracts/bridge/areas/shareOpen.ts';
import { create } from 'zustand';
import { signInNow } from '../../account/signInFor.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { failureSentence, noteError } from '../../frame/reports.ts';
import { startAppUpdate } from '../../updates/updateStore.ts';

/** Somebody else's project on its way into the app; `isAside`: the person is signing in for it. */
export const useOpening = create<{ opening: ShareOpening | null; isAside: boolean }>(() => ({
  opening: null,
  isAside: false,
}));

export function followOpenings(): () => void {
  let isTold = false;
  const stop = desktop.shareOpen.onChanged((opening) => {
    isTold = true;
    useOpening.setState({ opening });
  });
  desktop.shareOpen.current().then(
    (opening) => isTold || useOpening.setState({ opening }),
    () => undefined, // This copy of the app opens none.
  );
  return stop;
}

const tell = (work: Promise<unknown>) => void work.catch((failure: unknown) => noteError(failure, 'shareOpen'));

export const dismissOpening = (id: string): void => tell(desktop.shareOpen.dismiss(id));
export const retryOpening = (id: string): void => tell(desktop.shareOpen.retry(id));
export const workOnIt = (id: string): void => tell(desktop.shareOpen.work(id));
export const copyIt = (id: string, versionId: string): void => tell(desktop.shareOpen.copy(id, versionId));

/** The project that was asked for comes by itself once the person has signed in. */
export async function signInForOpening(id: string): Promise<void> {
  const isStill = () => useOpening.getState().opening?.id === id;
  useOpening.setState({ isAside: true });
  let isSignedIn = false;
  try {
    isSignedIn = await signInNow();
  } catch (failure) {
    console.warn('[share-open] signing in failed:', failure);
  }
  useOpening.setState({ isAside: false });
  if (!isStill()) return;
  if (isSignedIn) retryOpening(id);
  else dismissOpening(id);
}

/** How it goes is seen at the top of the window, which the dialog leaves free. */
export async function updateForOpening(id: string): Promise<void> {
  dismissOpening(id);
  const problem = await startAppUpdate().catch(failureSentence);
  if (problem) noticeChannel('share').showNotice(problem, 'error');
}
