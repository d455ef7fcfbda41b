/*
 * Brings pinned model files into a folder, one after another, and answers whether they are all
 * there. A file counts by its size and SHA-256, and a `.verified` record beside it keeps the hash
 * it passed with, which spares later calls the hashing. The first failure ends the run, and files
 * finished before it stay in place.
 */
import { randomUUID } from 'node:crypto';
import { mkdir, readFile, rename, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';

import { retryWhileBusy, unlessMissing } from '../files/retryWhileBusy.ts';
import { writeWhole } from '../files/writeWhole.ts';
import { downloadChecked, hashOf, type PackProgress } from './downloadChecked.ts';
import { asLocalFailure } from './packFailure.ts';
import type { ModelFile } from './packList.ts';

export interface ModelRequest {
  manifest: { baseUrl: string; models: Record<string, ModelFile> };
  /** As a sentence calls them. */
  name?: string;
  stallMs?: number;
  signal?: AbortSignal;
  onProgress?: (progress: PackProgress & { id: string }) => void;
}

/** Single large files, each in its place only after its check. False when it was called off. */
export async function ensureModelFiles(folder: string, ids: readonly string[], asked: ModelRequest): Promise<boolean> {
  const { manifest, name = 'a model this tool needs', stallMs, signal } = asked;
  try {
    await mkdir(folder, { recursive: true });
    for (const id of ids) {
      const pin = manifest.models[id];
      if (!pin) throw new Error(`The manifest names no model ${id}.`);
      const file = join(folder, pin.file);
      const record = `${file}.verified`;
      const isWhole = (await unlessMissing(stat(file)))?.size === pin.bytes;
      if (isWhole && (await unlessMissing(readFile(record, 'utf8'))) === pin.sha256) continue;
      // With the right size but no matching record, the file is hashed where it lies, and only a
      // mismatch costs a download.
      if (!isWhole || (await hashOf(file)).digest('hex') !== pin.sha256.toLowerCase()) {
        const part = `${file}.${randomUUID()}.part`;
        const onProgress = (progress: PackProgress) => asked.onProgress?.({ id, ...progress });
        try {
          await downloadChecked({ name, pin, address: manifest.baseUrl + pin.file, part, stallMs, signal, onProgress });
          await retryWhileBusy(() => rename(part, file));
        } finally {
          await rm(part, { force: true });
        }
      }
      // Comes after the rename, so a run that stops in between costs the next one a hashing, not a
      // download.
      await writeWhole(record, pin.sha256);
    }
    return true;
  } catch (failure) {
    // An aborted signal turns whatever failed into false.
    if (signal?.aborted) return false;
    throw asLocalFailure(failure, name);
  }
}
