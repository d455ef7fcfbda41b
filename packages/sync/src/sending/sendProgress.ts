/*
 * Counts the bytes and files of one send and passes the count on at two paces. Byte counts are
 * reported once 250 ms have gone by since the last report, and the run is saved once 2 seconds
 * have gone by since the last save. It writes into the in-flight record itself, so that record
 * must exist before the progress is created.
 */
import type { TransferProgress } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { SyncRun } from '../engine/syncRun.ts';
import type { Blob } from '../records.ts';

const [tellMs, keepMs] = [250, 2000];

/** Shows how far a send is, and writes down what has arrived. */
export function createSendProgress(run: SyncRun, needed: readonly Blob[]) {
  const record = run.binding.inflight!;
  const progress: TransferProgress = {
    ...{ bytesDone: 0, filesDone: 0, filesTotal: needed.length },
    bytesTotal: needed.reduce((sum, { size }) => sum + size, 0),
  };
  let toldAt = 0;
  let keptAt = performance.now();

  function tell() {
    toldAt = performance.now();
    run.report({ at: 'sending', progress: { ...progress } });
  }
  async function keep() {
    keptAt = performance.now();
    // A failed save does not stop the send; it costs a crashed run some parts to send again.
    await run.save().catch((failure: unknown) => {
      if (!run.signal.aborted) console.warn("[sync] a send's progress was not kept:", failure);
    });
  }
  tell();

  return {
    keep,
    now: () => ({ ...progress }),
    /** Fewer than none when a try has failed. */
    add(bytes: number) {
      progress.bytesDone += bytes;
      if (performance.now() - toldAt >= tellMs) tell();
    },
    /** Something is with the service for good. */
    arrived() {
      if (performance.now() - keptAt >= keepMs) void keep();
    },
    fileDone(sha256: string) {
      record.sent.push(sha256);
      progress.filesDone++;
      tell();
      // Needs `this`, so fileDone must be called on the object, while add can be handed over by
      // itself.
      this.arrived();
    },
  };
}

export type SendProgress = ReturnType<typeof createSendProgress>;
