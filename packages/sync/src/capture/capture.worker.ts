import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { answerRequests } from '@vantora/system/process/workerThread.ts';
import { realpathSync } from 'node:fs';
import { captureFolder, type FolderState } from './captureFolder.ts';
import type { CaptureRequest } from './captureRequest.ts';
import { digestFile, readDigests, sweepDigests, writeDigests, type Digests } from './digestRecord.ts';

const mostProjects = 3;
/** Of the projects that were asked for last, by the files that keep them. */
const known = new Map<string, Digests>();
let isSwept = false;

async function digestsOf(file: string): Promise<Digests> {
  const digests = known.get(file) ?? (await readDigests(file));
  known.delete(file);
  known.set(file, digests);
  if (known.size > mostProjects) known.delete(known.keys().next().value!);
  return digests;
}

answerRequests<CaptureRequest, FolderState>(async ({ project, folder, limits }, { signal }) => {
  if (!isSwept) sweepDigests(folder);
  isSwept = true;
  const root = realpathSync(project);
  return withFileLock(root, async () => {
    const file = digestFile(folder, root);
    const digests = await digestsOf(file);
    try {
      return await captureFolder({ root, limits, digests, signal });
    } finally {
      // What has been read of gigabytes counts, also when the rest was called off.
      await writeDigests(file, digests);
    }
  });
});
