/*
 * Keeps one project's public link in a store and offers the calls that publish it, remove it and
 * keep it current. Both changes pass through one gate that refuses a second while the first runs;
 * plain reads are not gated and may overlap. Either way an answer is dropped when the account has
 * changed meanwhile. Creating the link reads nothing: the status stays null until `follow` or a
 * change brings one.
 */
import type { ShareState } from '@vantora/studio-contracts/bridge/areas/share.ts';
import { isDeclined } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { createStore } from 'zustand/vanilla';
import { onOtherAccount, sameAccount } from '../../account/sameAccount.ts';
import { failureSentence } from '../../frame/reports.ts';

interface LinkState {
  /** Null until it has been read. */
  status: ShareState | null;
  failure: string | null;
  isChanging: boolean;
}

/** The link under which anyone gets a copy of the project. */
export function createPublicLink(project: Folder) {
  const store = createStore<LinkState>(() => ({ status: null, failure: null, isChanging: false }));
  const { getState: now, setState: set } = store;

  async function refresh() {
    // Taken before the wait, so that an answer for the former account is not stored under the new
    // one. A failed read leaves the old status standing.
    const isSame = sameAccount();
    const status = await desktop.share.status(project).catch(() => undefined);
    if (status !== undefined && isSame()) set({ status });
  }

  /** Answers whether it was done. One at a time. */
  async function change(work: () => Promise<ShareState>): Promise<boolean> {
    if (now().isChanging) return false;
    const isSame = sameAccount();
    set({ isChanging: true, failure: null });
    try {
      const status = await work();
      if (isSame()) set({ status });
      // False also when the work succeeded but the account changed on the way.
      return isSame();
    } catch (failure) {
      const sentence = failureSentence(failure);
      if (isSame() && !isDeclined(sentence)) set({ failure: sentence });
      return false;
    } finally {
      set({ isChanging: false });
    }
  }

  return {
    store,
    clearFailure: () => set({ failure: null }),
    async publish(): Promise<boolean> {
      const { isChanging, status } = now();
      if (isChanging) return false;
      // Shows a publish at 0 of 0 before the first progress arrives. A failed change does not take
      // this back, hence the refresh after one.
      if (status) set({ status: { ...status, publishing: { sent: 0, total: 0 } } });
      const isDone = await change(() => desktop.share.publish(project));
      if (!isDone) await refresh();
      return isDone;
    },
    unshare: () => change(() => desktop.share.unshare(project)),
    /** From now until the answered stop. */
    follow(): () => void {
      const stops = [
        desktop.share.onProgress(({ projectPath, publishing }) => {
          if (projectPath !== project) return;
          const { status } = now();
          if (!publishing) void refresh();
          else if (status) set({ status: { ...status, publishing } });
        }),
        desktop.watcher.onChange(({ projectPath }) => {
          const { status } = now();
          // Once the count of changed files is above 0, further changes on disk ask for nothing.
          if (projectPath === project && status?.link?.changedFiles === 0 && !status.publishing) void refresh();
        }),
        onOtherAccount(() => {
          set({ status: null, failure: null });
          void refresh();
        }),
      ];
      void refresh();
      return () => stops.forEach((stop) => stop());
    },
  };
}

export type PublicLink = ReturnType<typeof createPublicLink>;
