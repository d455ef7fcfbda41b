import { type JoinedClip, joinClips } from '@vantora/ffmpeg/pieces/joinClips.ts';
import type { CreationRow, MadeFile } from '@vantora/studio-contracts/making/creations.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { factsOfMade } from '../clipRecipe.ts';

export interface ImportParts {
  importFile: (file: string, name: string) => Promise<ProjectPath>;
  signal: AbortSignal;
}

/** What became of a clip that takes several orders. `isWhole`: nothing of it is left to order. */
export interface Several {
  row: Partial<CreationRow>;
  isWhole: boolean;
}

/** Brings one take out of several into the project. `name`: without its ending. */
export async function importJoined(
  project: Folder,
  name: string,
  { clips, seconds }: { clips: readonly JoinedClip[]; seconds: Seconds },
  { importFile, signal }: ImportParts,
): Promise<MadeFile> {
  const folder = await mkdtemp(join(tmpdir(), 'vna-zentrik-chain-'));
  try {
    const file = await joinClips(clips, { output: join(folder, 'clip.mp4'), seconds, signal });
    return await factsOfMade(project, await importFile(file, `${name}.mp4`), Number(seconds.toFixed(2)));
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
