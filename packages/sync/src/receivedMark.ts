import { isListed } from '@vantora/media/received/followStep.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { receivedMark } from '@vantora/studio-server/files/projectFiles.ts';
import { jsonText } from '@vantora/system/files/jsonFile.ts';
import { readInside, removeInside, writeInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { z } from 'zod';

/** What of a project is somebody else's. */
export interface ReceivedParts {
  /** Files, and folders with all that is in them. Null: any may be. */
  files: ProjectPath[] | null;
  /** The project itself came from somebody else. */
  isStranger: boolean;
}

const shape = z.object({ files: z.array(z.string()).nullable(), isStranger: z.boolean() });

/**
 * Lays beside a project that is about to be sent what of it somebody else has made. Without that it would be the person's
 * own on their next computer, as their own account has brought it there.
 */
export async function writeReceivedMark(project: Folder, received: ReceivedParts | undefined): Promise<void> {
  if (!received) return; // what another copy of the app has noted stays
  const { files, isStranger } = received;
  if (files?.length === 0 && !isStranger) return removeInside(project, receivedMark);
  const own = files?.filter((path) => path !== receivedMark).toSorted() ?? null;
  const text = jsonText({ files: own, isStranger });
  const there = await unlessMissing(readInside(project, receivedMark));
  if (there?.toString('utf8') !== text) await writeInside(project, receivedMark, text);
}

/** What of these files, which the person's own account has brought here, is somebody else's all the same. */
export async function readReceivedMark(
  project: Folder,
  paths: readonly ProjectPath[],
): Promise<ReceivedParts & { files: ProjectPath[] }> {
  const bytes = await unlessMissing(readInside(project, receivedMark));
  if (!bytes) return { files: [], isStranger: false };
  const { files, isStranger } = parse(String(bytes));
  const listed = files && new Set(files);
  return { files: paths.filter((path) => !listed || isListed(listed, path)), isStranger };
}

function parse(text: string): ReceivedParts {
  try {
    return shape.parse(JSON.parse(text));
  } catch {
    return { files: null, isStranger: true };
  }
}
