import type { WorkspaceSwitch } from '@vantora/studio-contracts/account/accountState.ts';

/** What a change of workspace needs of the account. */
export interface SwitchingAccount {
  workspaceId: () => string | undefined;
  /** Ends what would go on in the name of the workspace that is left. */
  stopWork: () => Promise<void>;
  /** Begins the way through the browser. `ended` settles with it, and fails when it went wrong. */
  signIn: (workspaceId: string) => Promise<{ ended: Promise<void> }>;
  cancelSignIn: () => void;
}

/** Changing the workspace is a new sign-in. Of two wishes the later one counts. */
export function createWorkspaceSwitch(announce: (state: WorkspaceSwitch) => void, waitMs = 5 * 60_000) {
  let state: WorkspaceSwitch = null;
  let asked = 0;
  let limit: NodeJS.Timeout | undefined;
  let cancel = () => {};

  function set(next: WorkspaceSwitch) {
    clearTimeout(limit);
    announce((state = next));
  }

  return {
    current: () => state,

    async ask(account: SwitchingAccount, to: string): Promise<WorkspaceSwitch> {
      if (account.workspaceId() === to) return state;
      const mine = ++asked;
      await account.stopWork();
      if (mine !== asked) return state;
      const end = (failed: boolean) => {
        if (mine === asked && state && !state.failed) set(failed ? { to, failed } : null);
      };
      set({ to });
      cancel = account.cancelSignIn;
      limit = setTimeout(() => {
        end(true);
        cancel();
      }, waitMs).unref();
      try {
        const { ended } = await account.signIn(to);
        ended.then(
          () => end(false),
          () => end(true),
        );
      } catch (failure) {
        end(false);
        throw failure;
      }
      return state;
    },

    dismiss(): null {
      asked++;
      const wasOn = state !== null && !state.failed;
      if (state) set(null);
      if (wasOn) cancel();
      return null;
    },
  };
}
