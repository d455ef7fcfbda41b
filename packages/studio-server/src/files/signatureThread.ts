import type { Folder } from '@vantora/studio-contracts/units.ts';
import { createWorkerThread, openWorker } from '@vantora/system/process/workerThread.ts';

/** Signatures of projects with very many files. */
export const createSignatureThread = () =>
  createWorkerThread<Folder, string>(() => openWorker(import.meta.url, 'signature'));
