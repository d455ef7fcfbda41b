import type { WorkspaceSwitch } from '@vantora/studio-contracts/account/accountState.ts';
import { create } from 'zustand';
import { noteError } from '../frame/reports.ts';
import { mayLeave } from './signOut.ts';

interface WorkspaceList {
  spaces: { id: string; name: string; current: boolean }[];
  /** A change of the workspace that is under way, or has failed. */
  state: WorkspaceSwitch;
  /** A first answer has come. */
  known: boolean;
  /** The last reading failed. */
  unread: boolean;
  reading: boolean;
}

export const useWorkspaces = create<WorkspaceList>(() => ({
  spaces: [],
  state: null,
  known: false,
  unread: false,
  reading: false,
}));

let latest = 0;

/** Of two readings the later one counts, whichever comes first. */
export async function readWorkspaces(): Promise<void> {
  const mine = ++latest;
  useWorkspaces.setState({ reading: true });
  const spaces = await desktop.account.workspaces(false).catch((failure: unknown) => {
    console.warn('[account] workspaces not read:', failure);
    return null;
  });
  if (mine !== latest) return;
  useWorkspaces.setState({ known: true, reading: false, unread: spaces === null, ...(spaces && { spaces }) });
}

export function followWorkspaces(): () => void {
  const stops = [
    desktop.account.onSwitch((state) => {
      useWorkspaces.setState({ state });
      void readWorkspaces();
    }),
    desktop.account.onEvent(({ state }) => {
      if (state === 'signed-in') void readWorkspaces();
    }),
  ];
  void readWorkspaces();
  desktop.account.switching().then((state) => useWorkspaces.setState({ state }), console.warn);
  return () => {
    latest++;
    for (const stop of stops) stop();
  };
}

/** For a press: whoever looks at the workspaces sees how it went. */
export function changeWorkspace(id: string): void {
  switchToWorkspace(id).catch((failure: unknown) => {
    noteError(failure, 'switchWorkspace');
    useWorkspaces.setState({ state: { to: id, failed: true } });
  });
}

/** Changing the workspace is a new sign-in, in the person's browser. */
export async function switchToWorkspace(id: string): Promise<'landed' | 'failed' | 'cancelled'> {
  const name = useWorkspaces.getState().spaces.find((space) => space.id === id)?.name;
  if (!(await mayLeave(name))) return 'cancelled';
  let hasFailed = false;
  let stop = () => undefined as void;
  const over = new Promise<void>((settle) => {
    stop = desktop.account.onSwitch((state) => {
      hasFailed = state?.failed === true;
      if (!state || hasFailed) settle();
    });
  });
  try {
    const begun = await desktop.account.switchWorkspace(id);
    if (begun?.to === id && !begun.failed) await over;
  } finally {
    stop();
  }
  await readWorkspaces();
  const isThere = useWorkspaces.getState().spaces.some((space) => space.id === id && space.current);
  return isThere ? 'landed' : hasFailed ? 'failed' : 'cancelled';
}
