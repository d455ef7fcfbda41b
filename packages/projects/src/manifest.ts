import { readJsonOr } from '@vantora/system/files/jsonFile.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { readdir } from 'node:fs/promises';
import { basename, join } from 'node:path';

import { NotAProject, notProjectError } from './notAProject.ts';
import { PROJECT_MARKER_FILES, isCompositionFolder, isRecord } from './projectFolder.ts';

/** `project.json`. What this version does not know is kept. */
export interface ProjectManifest {
  name: string;
  /** ISO time. */
  createdAt?: string;
  createdBy?: string;
  /** The film that shipped with the app, and the release it came with. */
  film?: string;
  channel?: string;
  /** The digest of the film as it came; `archive`: that of its download, where there was one. */
  filmDigest?: string;
  archive?: string;
  convertedFrom?: string;
  /** Content hash of each skill's copy. */
  skillVersions?: Record<string, string>;
  [field: string]: unknown;
}

/** The manifest of a folder that is in the person's list; a folder with only a composition goes by its own name. */
export async function readFolderManifest(folder: string): Promise<ProjectManifest> {
  let manifest: unknown;
  try {
    manifest = await readJsonOr(join(folder, 'project.json'), undefined);
  } catch (failure) {
    if (codeOf(failure)) throw failure;
    throw unreadableManifest(failure);
  }
  if (manifest === undefined) {
    if (!isCompositionFolder(await readdir(folder))) throw await notProjectError(folder);
    return { name: basename(folder) };
  }
  if (!isRecord(manifest)) throw unreadableManifest();
  return { ...manifest, name: typeof manifest.name === 'string' ? manifest.name : basename(folder) };
}

export type FoundManifest =
  | { valid: true; manifest: Record<string, unknown>; manifestName: string }
  | { valid: false; reason: string };

/** The manifest of a folder that is only looked at: what is wrong with it is told, not thrown. */
export async function readProjectManifest(folder: string, names: readonly string[]): Promise<FoundManifest> {
  const marker = PROJECT_MARKER_FILES.find((name) => names.includes(name));
  if (!marker) return { valid: false, reason: 'No project manifest found.' };
  try {
    const manifest = await readJsonOr(join(folder, marker), undefined);
    if (!isRecord(manifest)) return { valid: false, reason: `${marker} is not a JSON object.` };
    return { valid: true, manifest, manifestName: marker };
  } catch {
    return { valid: false, reason: `${marker} could not be read.` };
  }
}

function unreadableManifest(cause?: unknown) {
  return new NotAProject(
    "This project's project.json can't be read, so Home leaves the project as it is.",
    { reason: 'invalid-manifest' },
    { cause },
  );
}
