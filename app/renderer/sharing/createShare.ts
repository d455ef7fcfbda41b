import {
  isDeclined,
  type ReviewDestination,
  type ReviewStatus,
} from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { createStore } from 'zustand/vanilla';
import { accountNow } from '../account/accountStore.ts';
import { onOtherAccount } from '../account/sameAccount.ts';
import { signInFor } from '../account/signInFor.ts';
import { copyText } from '../frame/copyText.ts';
import { failureSentence, track } from '../frame/reports.ts';
import { createChangeLock } from './changeLock.ts';
import { inTime } from './inTime.ts';
import { REMOVED, type GrantOperations, type ShareState } from './shareRecords.ts';

type Change = (signal: AbortSignal) => Promise<ReviewStatus | null>;

const statusLimitMs = 20_000;

const nothing = (): ShareState => ({
  isOpen: false,
  status: null,
  destination: null,
  issue: null,
  refusal: null,
  failure: null,
  running: null,
  renderPlace: 'mac',
  copied: null,
  copyWarning: null,
  pendingEmails: [],
  emailDraft: '',
  initialAudience: null,
  inviteRole: 'commenter',
});

/** The share page of one open project: what is known of it, and every change to it, one at a time. */
export function createShare(project: Folder, { settled }: { settled?: (status: ReviewStatus | null) => void } = {}) {
  const store = createStore<ShareState>(nothing);
  const lock = createChangeLock();
  const grantOperations: GrantOperations = new Map();
  const set = (change: Partial<ShareState>) => store.setState(change);
  const now = store.getState;
  /** Ends with the project's screen, and when somebody else signs in: what comes later is dropped. */
  let visit = new AbortController();
  let early: { answer: Promise<ReviewStatus | null>; holds: () => boolean } | undefined;
  let copiedInCheck: string | null = null;
  let isOver = false;

  const readStatus = () =>
    inTime(desktop.review.status(project), statusLimitMs, 'Checking sharing status is taking too long.');
  /** Answers whether what is read from now on may be shown. */
  function holdsStill(): () => boolean {
    const { signal } = visit;
    const isFresh = lock.read();
    return () => !signal.aborted && isFresh();
  }

  /** The only change of the moment; another one that is asked for meanwhile is not made. */
  async function run(
    change: Change,
    { kind = 'changing', onFailure }: { kind?: ShareState['running']; onFailure?: (sentence: string) => unknown } = {},
  ): Promise<ReviewStatus | null | undefined> {
    if (now().running) return undefined;
    const { signal } = visit;
    set({ running: kind, failure: null });
    try {
      const status = await lock.mutate(() => change(signal));
      if (signal.aborted) return undefined;
      set({ status });
      return status;
    } catch (failure) {
      if (signal.aborted) return undefined;
      const sentence = failureSentence(failure, '');
      if (onFailure) await onFailure(sentence);
      else if (!isDeclined(sentence)) set({ failure: sentence || 'Something went wrong. Try again.' });
      if (kind !== 'checking') await readAgain(signal);
      return undefined;
    } finally {
      if (!signal.aborted) set({ running: null });
    }
  }

  /** After a change that failed, the panel shows what is true beside the reason. */
  async function readAgain(signal: AbortSignal) {
    const status = await readStatus().catch(() => undefined);
    if (signal.aborted) return;
    if (status === undefined) {
      const refusal = await desktop.review.refusal(project).catch(() => null);
      // The panel then shows the ways out in place of a form that would be refused again.
      if (refusal && !signal.aborted) set({ status: null, destination: null, refusal });
      return;
    }
    set({ status });
    if (!status || status.unopened) await findDestination(signal).catch(() => undefined);
  }

  async function findDestination(signal: AbortSignal, begun?: Promise<ReviewDestination | null>) {
    const issue = await desktop.review.issue(project);
    if (signal.aborted) return;
    set({ issue });
    if (issue?.reason === REMOVED) return set({ destination: null });
    const destination = await (begun ?? desktop.review.destination(project));
    if (signal.aborted) return;
    if (!destination) throw new Error("Couldn't confirm sharing availability. Try again.");
    set({ destination });
  }

  async function check(
    signal: AbortSignal,
    begun: Promise<ReviewStatus | null>,
    origin: 'export' | undefined,
  ): Promise<ReviewStatus | null> {
    copiedInCheck = null;
    set({ copied: null, copyWarning: null, issue: null });
    const known = now().status;
    const destination = known && !known.unopened ? undefined : desktop.review.destination(project);
    destination?.catch(() => undefined);
    const status = await begun;
    if (signal.aborted) return null;
    if (copiedInCheck && (copiedInCheck !== status?.url || status.takedown)) {
      set({
        copied: null,
        copyWarning:
          status?.url && !status.takedown
            ? 'The link changed while Share checked it. Copy the new one.'
            : 'The link you copied no longer opens. Check the link below before sharing it.',
      });
    }
    if (origin) track(`share_opened_from:${origin}`);
    if (status && !status.unopened) set({ destination: null });
    else {
      set({ status });
      await findDestination(signal, destination);
    }
    return status;
  }

  /** Opens the panel and reads how sharing stands; whoever is not signed in is asked to first. */
  async function press(origin?: 'export'): Promise<void> {
    if (accountNow()?.state !== 'signed-in') {
      set({ isOpen: false });
      const isSignedIn = await signInFor('share your film');
      if (!isSignedIn || isOver) return;
    }
    set({ isOpen: true });
    if (now().running) return;
    const begun = early?.holds() ? early.answer : readStatus();
    early = undefined;
    await run((signal) => check(signal, begun, origin), {
      kind: 'checking',
      onFailure: async (sentence) => {
        const { signal } = visit;
        set({ status: null, destination: null, failure: sentence || "Couldn't check sharing status." });
        const refusal = await desktop.review.refusal(project).catch(() => null);
        if (!signal.aborted) set({ refusal });
      },
    });
  }

  function readEarly() {
    const holds = holdsStill();
    let isPending = true;
    const answer = readStatus().finally(() => (isPending = false));
    early = { answer, holds: () => isPending && holds() };
    answer.then(
      (status) => holds() && set({ status }),
      (failure: unknown) => holds() && console.warn('[review status]', failure),
    );
  }

  async function hearProgress({
    exporting,
    thumbnail,
  }: Parameters<Parameters<typeof desktop.review.onProgress>[0]>[0]) {
    const { status } = now();
    if (exporting) {
      if (status?.version) set({ status: { ...status, version: { ...status.version, exporting } } });
      return;
    }
    const read = await renew();
    if (read !== undefined && !thumbnail) settled?.(read);
  }

  /** What is known of the page has changed outside this panel. Answers it, unless it is told by another call. */
  async function renew(): Promise<ReviewStatus | null | undefined> {
    // A change that is under way answers with the new state itself.
    if (!lock.read()()) return undefined;
    lock.invalidate();
    const holds = holdsStill();
    try {
      const status = await desktop.review.status(project);
      if (!holds()) return undefined;
      set({ status });
      return status;
    } catch (failure) {
      console.warn('[review status]', failure);
      return undefined;
    }
  }

  /** From now until the answered stop. */
  function follow(): () => void {
    const stops = [
      desktop.review.onProgress((told) => {
        if (told.projectPath === project) void hearProgress(told);
      }),
      // The new video can be put on the page.
      desktop.renders.onEnded(({ complete, projectPath }) => {
        if (complete && projectPath === project && now().status) void renew();
      }),
      onOtherAccount(() => {
        const { isOpen } = now();
        visit.abort();
        visit = new AbortController();
        lock.invalidate();
        grantOperations.clear();
        early = undefined;
        set(nothing());
        if (accountNow()?.state !== 'signed-in') return;
        if (isOpen) void press();
        else readEarly();
      }),
    ];
    isOver = false;
    visit = new AbortController();
    if (accountNow()?.state === 'signed-in') readEarly();
    return () => {
      isOver = true;
      visit.abort();
      for (const stop of stops) stop();
    };
  }

  return {
    project,
    store,
    lock,
    grantOperations,
    run,
    press,
    set,
    now,
    /** Of the account and the screen as they are now. */
    signal: () => visit.signal,
    async copy(link: string): Promise<boolean> {
      if (!(await copyText(link))) return false;
      if (now().running === 'checking') copiedInCheck = link;
      set({ copied: link, copyWarning: null });
      return true;
    },
    follow,
  };
}

export type Share = ReturnType<typeof createShare>;
