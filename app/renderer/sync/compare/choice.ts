import type { ConflictChoice, VersionSender } from '@vantora/studio-contracts/sync/projectSync.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { SeenVersions, Settled, SnapshotSummary, SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { createStore } from 'zustand/vanilla';
import { failureSentence } from '../../frame/reports.ts';
import { combineVersions } from '../combine/combineVersions.ts';
import { actOnSync, changeSync } from '../syncStore.ts';
import { meNow, senderOf, senderWords } from '../versionSender.ts';
import type { Compared } from './compareStore.ts';
import type { ReadyCopies } from './useCompareCopies.ts';

type Newer = Extract<SyncStatus, { at: 'both-changed' | 'update-available' }>;

type Stage =
  | { at: 'choosing' | 'confirm-theirs' }
  | { at: 'working'; what: string }
  /** The person's version is a project of its own now; `newer`: another one has come meanwhile. */
  | { at: 'copied'; path: Folder; newer: Newer | null }
  | { at: 'newer'; status: Newer };

interface ChoiceState {
  stage: Stage;
  failure: string | null;
  /** Whose the other version is. */
  sender: VersionSender;
}

const unconfirmed = "Couldn't confirm these versions. Close Compare and check Sync again. Your work here is unchanged.";

/** The ways out of two versions. Each looks first whether these are still the latest. */
export function createChoice(shown: Compared, close: () => void) {
  const { conflicts, latest, project } = shown;
  const store = createStore<ChoiceState>(() => ({
    ...{ stage: { at: 'choosing' }, failure: null },
    sender: latest ? senderOf(latest, meNow()) : { at: 'someone' },
  }));
  const note = (choice: ConflictChoice) =>
    changeSync(project, { choice: { ...choice, sender: store.getState().sender } });
  let isHere = true;
  const go = (stage: Stage) => store.setState({ stage });
  const leave = () => {
    if (isHere) close();
  };

  /** Nothing happens while another action of the project is under way. */
  async function checked(what: string, run: (seen: SeenVersions) => Promise<SyncStatus>) {
    store.setState({ failure: null });
    try {
      await actOnSync(project, async () => {
        go({ at: 'working', what: 'Checking the latest version…' });
        const status = await desktop.sync.check(project);
        const newer = newerThan(latest, status);
        if (newer) {
          go({ at: 'newer', status: newer });
          return status;
        }
        if (!isOpen(status)) throw new Refusal(unconfirmed);
        go({ at: 'working', what });
        return run({ latest: latest?.id ?? null, conflicts });
      });
    } catch (failure) {
      console.warn('[sync] a conflict choice failed:', failure);
      const sentence = failureSentence(failure);
      if (!isHere) changeSync(project, { failure: sentence });
      // The person's version is safe already: that stays said.
      else
        store.setState(({ stage }) => ({
          failure: sentence,
          stage: stage.at === 'copied' ? stage : { at: 'choosing' },
        }));
    }
  }

  /** Where the cloud has moved on, nothing was done, and the person is told. */
  function settle({ at, status }: Settled): SyncStatus {
    const newer = at === 'stopped' && newerThan(latest, status);
    if (!newer) leave();
    else {
      const { stage } = store.getState();
      changeSync(project, { failure: newerWords(newer) });
      go(stage.at === 'copied' ? { ...stage, newer } : { at: 'newer', status: newer });
    }
    return status;
  }

  return {
    store,
    /** The other version is here, and says who made it. */
    meet: (other: SnapshotSummary) => store.setState({ sender: senderOf(other, meNow()) }),
    askForTheirs: () => go({ at: 'confirm-theirs' }),
    back: () => go({ at: 'choosing' }),
    fail: (failure: unknown) => store.setState({ failure: failureSentence(failure) }),

    /** The badge in the header tells how far it is. */
    keepMine: () =>
      checked('Sending yours…', async (seen) => {
        leave();
        const kept = await desktop.sync.keepMine(project, seen);
        if (hasArrived(kept)) note({ keep: 'mine' });
        return kept.status;
      }),

    takeTheirs: () =>
      checked(`Getting ${senderWords(store.getState().sender).version}…`, async (seen) => {
        const taken = await desktop.sync.takeLatest(project, seen);
        if (hasArrived(taken)) note({ keep: 'theirs' });
        return settle(taken);
      }),

    saveMine: () =>
      checked('Saving yours as its own project…', async (seen) => {
        const saved = await desktop.sync.saveMineAsCopy(project, conflicts);
        if (saved.at === 'stopped') {
          leave();
          return saved.status;
        }
        note({ keep: 'copy', copyPath: saved.copyPath });
        go({ at: 'copied', path: saved.copyPath, newer: null });
        const taken = await desktop.sync.takeLatest(project, { latest: seen.latest, conflicts: saved.ids });
        return taken.at === 'stopped' ? settle(taken) : taken.status;
      }),

    /** `handOver`: whether the copies outlast the page, for the agent to read. */
    combine: (copies: ReadyCopies, handOver: (isAway: boolean) => void) =>
      checked('Handing both versions to Zibbo…', async (seen) => {
        handOver(true);
        await desktop.sync.handOffCompare(project, copies.session);
        let combined: Awaited<ReturnType<typeof combineVersions>> | undefined;
        try {
          combined = await combineVersions(project, seen, copies);
        } finally {
          if (combined?.at === 'asked') await desktop.sync.handOffCompare(project, copies.session, combined.jobId);
          // The page still shows them, and the person may try again.
          else if (isHere) handOver(false);
          else await desktop.sync.releaseCompare(project, copies.session);
        }
        leave();
        if (combined.at === 'stopped') return combined.status;
        note({ keep: 'combine' });
        return desktop.sync.status(project);
      }),

    /** The page has gone; what is under way goes on. */
    stop() {
      isHere = false;
    },
  };
}

export type Choice = ReturnType<typeof createChoice>;

/** What the person chose is what the project and the cloud have; they may have gone on editing. */
const hasArrived = ({ at, status }: Settled): boolean =>
  at === 'done' && (status.at === 'up-to-date' || status.at === 'changes-to-send');

/** There is still something to choose: a newer version, or one that the service keeps beside it. */
const isOpen = (status: SyncStatus): boolean =>
  status.at === 'update-available' ||
  (status.at === 'both-changed' && (status.latest !== null || status.conflictSnapshotIds.length > 0));

/** The status that has another latest version than the one that was compared. */
function newerThan(compared: SnapshotSummary | null, status: SyncStatus): Newer | undefined {
  if (status.at !== 'both-changed' && status.at !== 'update-available') return undefined;
  return status.latest && status.latest.id !== compared?.id ? status : undefined;
}

export function newerWords({ latest }: Newer): string {
  const sender = latest ? senderOf(latest, meNow()) : ({ at: 'someone' } as const);
  const who = { named: senderWords(sender).who, you: 'You', someone: 'Someone' }[sender.at];
  return `${who} sent another version while you compared.`;
}
