import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { folderNameFrom } from './projectNames.ts';

/** What a page has recorded, and no disk has yet. */
export interface Recording {
  name: string;
  bytes: Uint8Array;
}

/** Gives `work` a file for each; those of recordings last as long as it does. */
export async function withRecordingFiles<Result>(
  items: readonly (string | Recording)[],
  work: (files: string[]) => Promise<Result>,
): Promise<Result> {
  if (items.every((item) => typeof item === 'string')) return work([...items]);
  const folder = await mkdtemp(join(tmpdir(), 'vna-recordings-'));
  try {
    const files: string[] = [];
    for (const [at, item] of items.entries()) {
      files.push(typeof item === 'string' ? item : join(folder, `${at}`, folderNameFrom(item.name) || 'recording'));
      if (typeof item === 'string') continue;
      await mkdir(join(folder, `${at}`));
      await writeFile(files[at]!, item.bytes);
    }
    return await work(files);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
