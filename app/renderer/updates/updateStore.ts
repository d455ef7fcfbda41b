import type { UpdateStatus } from '@vantora/studio-contracts/updates/updateStatus.ts';
import { create } from 'zustand';
import { recentsShown } from '../frame/project/recentProjects.ts';
import { noteError } from '../frame/reports.ts';

/** `asked`: the person waits for the answer of a check. Those that the app makes by itself are none of their business. */
export const useUpdates = create<{ status: UpdateStatus; asked: boolean }>(() => ({
  status: { state: 'idle' },
  asked: false,
}));

/** How long the answer to a check stands at the top of the window. */
const answerShownMs = 6_000;
let answerTimer: ReturnType<typeof setTimeout> | undefined;

const noted = (failure: unknown) => noteError(failure, 'update');

export function followUpdates(): () => void {
  let isHeard = false;
  const stops = [
    desktop.update.onEvent((status) => {
      isHeard = true;
      useUpdates.setState({ status });
    }),
    // From the app's menu.
    desktop.settings.onOpen((section) => {
      const { state } = useUpdates.getState().status;
      if (section === 'updates' && !['available', 'installing'].includes(state)) checkForUpdates().catch(noted);
    }),
  ];
  // Home comes first; and a browser tab cannot update the app that it shows.
  if (canUpdate())
    recentsShown()
      .then(() => desktop.update.status())
      .then((status) => isHeard || useUpdates.setState({ status }), noted);
  return () => stops.forEach((stop) => stop());
}

export const canUpdate = (): boolean => 'install' in desktop.update;

/** Answers with what came of it. */
export async function checkForUpdates(): Promise<UpdateStatus> {
  clearTimeout(answerTimer);
  useUpdates.setState({ asked: true });
  try {
    await desktop.update.check();
    useUpdates.setState({ status: await desktop.update.status() });
    return await settled();
  } finally {
    answerTimer = setTimeout(() => useUpdates.setState({ asked: false }), answerShownMs);
  }
}

function settled(): Promise<UpdateStatus> {
  return new Promise((settle) => {
    const look = ({ status }: { status: UpdateStatus }) => {
      if (status.state === 'checking') return;
      stop();
      settle(status);
    };
    const stop = useUpdates.subscribe(look);
    look(useUpdates.getState());
  });
}

/** How it goes is told by the status, and so is why it failed. */
export const installUpdate = (): void => void desktop.update.install().catch(noted);

/** The desktop's own signs no longer point to it. */
export const markSeen = (version: string): void => void desktop.update.seen(version).catch(noted);

/**
 * For who cannot go on without a newer version: installs the one that is there, after a look for it. Answers why there is
 * none.
 */
export async function startAppUpdate(): Promise<string | undefined> {
  const known = useUpdates.getState().status;
  if (known.state === 'installing') return undefined;
  const found = known.state === 'available' ? known : await checkForUpdates();
  switch (found.state) {
    case 'available':
      installUpdate();
      return undefined;
    case 'up-to-date':
      return 'There is no newer version of Vantora yet. Try again when there is one.';
    case 'idle':
      return 'This copy of Vantora cannot update itself. Get the new version where this one came from.';
    case 'error':
      return found.reason;
    case 'checking':
    case 'installing':
    case 'browser-download':
      return undefined;
  }
}
