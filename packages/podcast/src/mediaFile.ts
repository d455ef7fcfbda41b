import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { isWithin } from '@vantora/system/files/unreadable.ts';
import { realpath } from 'node:fs/promises';
import { join } from 'node:path';
import { readCameraRecord } from './session/cameraRecord.ts';

/** The file behind what an episode plays: in the project, or by a link in the folder of its recording. Nowhere else. */
export async function mediaFileOf(project: Folder, src: ProjectPath): Promise<string> {
  try {
    return await insideProject(project, src);
  } catch (refusal) {
    const folder = (await readCameraRecord(project))?.folder;
    const [file, recording] = await Promise.all([realpath(join(project, src)), folder && realpath(folder)]);
    if (recording && isWithin(recording, file)) return file;
    throw refusal;
  }
}
