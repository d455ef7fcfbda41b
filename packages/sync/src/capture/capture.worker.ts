/*
 * Answers requests about project folders on a worker thread. Each request resolves the project's
 * real path, takes the lock on it, fetches the digests from memory or disk, does its work and
 * writes back what was learned. The lock spans all of this, so requests for one project do not
 * overwrite each other's digests.
 */
import { createSlots } from '@vantora/studio-contracts/slots.ts';
import { factsOf } from '@vantora/studio-server/files/fileFacts.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { answerRequests } from '@vantora/system/process/workerThread.ts';
import { realpathSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { captureFolder } from './captureFolder.ts';
import type { FolderQuestions, FolderRequest } from './captureRequest.ts';
import { currentEntry, markOf } from './currentEntry.ts';
import { digestFile, readDigests, sweepDigests, writeDigests, type Digests } from './digestRecord.ts';

/**
 * Shared by all requests of this thread, not counted for each list of paths.
 */
const inSlot = createSlots(8);
const mostProjects = 3;
/** Of the projects that were asked for last, by the files that keep them. */
const known = new Map<string, Digests>();
let isSwept = false;

async function digestsOf(file: string): Promise<Digests> {
  const digests = known.get(file) ?? (await readDigests(file));
  // A map iterates in order of insertion, so setting the key anew makes it the latest. With a
  // fourth project, the one asked for longest ago is dropped.
  known.delete(file);
  known.set(file, digests);
  if (known.size > mostProjects) known.delete(known.keys().next().value!);
  return digests;
}

async function answer(root: string, digests: Digests, request: FolderRequest, signal: AbortSignal) {
  switch (request.kind) {
    case 'capture':
      return captureFolder({ root, limits: request.limits, digests, signal });
    case 'entries':
      return Promise.all(request.paths.map((path) => inSlot(() => currentEntry(root, path, digests))));
    case 'learn':
      for (const { mark, path, sha256 } of request.files) {
        // Taken before the mark is compared: a write in between changes the mark, and the digest
        // is not accepted. A missing file is skipped.
        const facts = statSync(join(root, path), { throwIfNoEntry: false });
        // Looked at last: whatever is written after it shows in the facts.
        if (facts && (await markOf(join(root, path))) === mark)
          digests.byPath.set(path, { key: factsOf(path, facts).key, sha256 });
      }
      digests.isNew = true;
      return null;
  }
}

answerRequests<FolderRequest, FolderQuestions[keyof FolderQuestions]['answer']>(async (request, { signal }) => {
  const { folder, project } = request;
  // Set only after the sweep, so one that throws is tried again with the next request.
  if (!isSwept) sweepDigests(folder);
  isSwept = true;
  const root = realpathSync(project);
  return withFileLock(root, async () => {
    const file = digestFile(folder, root);
    const digests = await digestsOf(file);
    try {
      return await answer(root, digests, request, signal);
    } finally {
      // What has been read of gigabytes counts, also when the rest was called off.
      await writeDigests(file, digests);
    }
  });
});
