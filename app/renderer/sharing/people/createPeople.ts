import type { ReviewGrant } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import { createStore } from 'zustand/vanilla';
import { failureSentence } from '../../frame/reports.ts';
import type { Share } from '../createShare.ts';
import { grantEach } from '../grants.ts';

interface PeopleState {
  /** Null until they have been read. */
  grants: ReviewGrant[] | null;
  isBusy: boolean;
  failure: { sentence: string; /** What failed was an invitation, which can go on. */ invites: boolean } | null;
}

/** Who was invited to one share page. Changes run in the share's own order. */
export function createPeople(share: Share, reviewProjectId: string) {
  const { lock, project } = share;
  const store = createStore<PeopleState>(() => ({ grants: null, isBusy: false, failure: null }));
  let shown = new AbortController();
  const read = async () => (await desktop.review.grants(project, reviewProjectId)).items;

  /** Without a change the list is read alone. */
  async function run(change?: (goesOn: () => boolean) => Promise<unknown>, invites = false): Promise<void> {
    if (store.getState().isBusy) return;
    const ends = AbortSignal.any([share.signal(), shown.signal]);
    const keep = (state: Partial<PeopleState>) => ends.aborted || store.setState(state);
    keep({ isBusy: true, failure: null });
    try {
      if (change) await lock.mutate(() => change(() => !ends.aborted));
      keep({ grants: await read() });
    } catch (failure) {
      keep({ failure: { sentence: failureSentence(failure), invites: invites && change !== undefined } });
      const grants = await read().catch(() => undefined);
      if (grants) keep({ grants });
      const status = await desktop.review.status(project).catch(() => undefined);
      if (status && !ends.aborted) share.set({ status });
    }
    keep({ isBusy: false });
  }

  /** Invites all who wait; those who have been are taken off the list at once. */
  const inviteEach = (goesOn: () => boolean) =>
    grantEach({
      project,
      reviewProjectId,
      emails: share.now().pendingEmails,
      role: share.now().inviteRole,
      grants: store.getState().grants ?? [],
      operations: share.grantOperations,
      goesOn,
      saved: (email) => share.set({ pendingEmails: share.now().pendingEmails.filter((one) => one !== email) }),
    });

  return {
    store,
    run,
    inviteEach,
    fail: (sentence: string, invites = false) => store.setState({ failure: { sentence, invites } }),
    invite: () => run(inviteEach, true),
    follow() {
      shown = new AbortController();
      store.setState({ isBusy: false });
      void run();
      return () => shown.abort();
    },
  };
}

export type People = ReturnType<typeof createPeople>;
