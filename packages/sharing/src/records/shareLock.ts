import type { Folder } from '@vantora/studio-contracts/units.ts';
import { mkdirInside } from '@vantora/system/files/insideProject.ts';
import { withLockFile } from '@vantora/system/locks/withLockFile.ts';
import { realpath } from 'node:fs/promises';
import { join } from 'node:path';

const files = {
  /** The public page. */
  operation: 'share-operation.lock',
  /** The review record, and whatever changes what it stands for. */
  review: 'review.lock',
  /** The files that a public page is made of. */
  source: 'share-source.lock',
  /** Adding a version. */
  export: 'review-export.lock',
  /** What is kept of posts. */
  publish: 'publish.lock',
};

interface LockOptions {
  /** How long to wait for whoever holds it. */
  timeoutMs?: number;
  signal?: AbortSignal;
}

/** Runs work that no other one of its kind may run beside, in any copy of the app. Work of another kind may. */
export async function withShareLock<Result>(
  project: Folder,
  kind: keyof typeof files,
  work: () => Promise<Result>,
  { signal, timeoutMs = 30_000 }: LockOptions = {},
): Promise<Result> {
  const folder = await mkdirInside(await realpath(project), '.vantora');
  return withLockFile(
    join(folder, files[kind]),
    () => {
      signal?.throwIfAborted();
      return work();
    },
    { limitMs: timeoutMs, ...(signal && { signal }) },
  );
}
