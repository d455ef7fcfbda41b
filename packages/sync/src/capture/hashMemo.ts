import type { Folder } from '@vantora/studio-contracts/units.ts';
import { createWorkerThread, openWorker } from '@vantora/system/process/workerThread.ts';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { CheckedManifest, SyncManifest } from '../records.ts';
import type { FolderQuestions, FolderRequest } from './captureRequest.ts';

const mostManifests = 3;

const openThread = () => createWorkerThread<FolderRequest, unknown>(() => openWorker(import.meta.url, 'capture'));

/**
 * What is known of the contents of projects. It outlives the app, so that gigabytes are read once and not after every
 * launch, and is looked up and added to on threads of its own.
 *
 * One for the whole app. `syncFolder` is that of sync in the app's data.
 */
export function createHashMemo(syncFolder: Folder) {
  const folder = join(syncFolder, 'digests');
  /** One for each drive, by its number: a thread that asks a dead one waits for it. */
  const threads = new Map<number, ReturnType<typeof openThread>>();
  /** Most looks find a project as it was. */
  const manifests = new Map<Folder, CheckedManifest>();

  return {
    async ask<Kind extends keyof FolderQuestions>(
      kind: Kind,
      project: Folder,
      question: FolderQuestions[Kind]['ask'],
      signal?: AbortSignal,
    ): Promise<FolderQuestions[Kind]['answer']> {
      const { dev } = await stat(project);
      const thread = threads.get(dev) ?? openThread();
      threads.set(dev, thread);
      const request = { kind, project, folder, ...question } as FolderRequest;
      return thread.ask(request, signal ? { signal } : {}) as Promise<FolderQuestions[Kind]['answer']>;
    },
    manifestOf(project: Folder, canonical: string, sha256: string): CheckedManifest {
      const before = manifests.get(project);
      if (before?.sha256 === sha256) return before;
      const manifest = { document: JSON.parse(canonical) as SyncManifest, canonical, sha256 };
      manifests.delete(project);
      manifests.set(project, manifest);
      if (manifests.size > mostManifests) manifests.delete(manifests.keys().next().value!);
      return manifest;
    },
    end() {
      for (const thread of threads.values()) thread.end();
    },
  };
}

export type HashMemo = ReturnType<typeof createHashMemo>;
