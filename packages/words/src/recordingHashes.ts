import { createKeptFacts } from '@vantora/media/keptFacts.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { hashFile } from '@vantora/studio-server/files/hashing.ts';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';

/** A write shows in a file's time only after the disk's next tick. */
const tickMs = 50;

/**
 * Recordings are known by their content, and gigabytes take seconds to read: each state of a file is read once, and a
 * rename changes nothing. Fails as the disk does.
 */
export function createRecordingHashes(keptIn: string) {
  const kept = createKeptFacts<string>(keptIn);
  return async (project: Folder, recording: ProjectPath): Promise<string> => {
    const file = join(project, recording);
    const { dev, ino, size, mtimeNs } = await stat(file, { bigint: true });
    const find = () => hashFile(file, Number(size));
    if (Date.now() - Number(mtimeNs / 1_000_000n) <= tickMs) return find();
    return (await kept.get(`${dev}:${ino}:${size}:${mtimeNs}`, find))!;
  };
}

export type HashRecording = ReturnType<typeof createRecordingHashes>;
