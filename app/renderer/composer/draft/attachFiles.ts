import type { MediaKind } from '@vantora/studio-contracts/media/mediaRecord.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { failureSentence } from '../../frame/reports.ts';
import { importFiles } from '../../studio/saves/importFiles.ts';
import { writePillToken } from '../references/promptReference.ts';
import { copyToken, holdCopy } from './fileCopies.ts';

/** The project that a prompt's files go into; on Home there is none yet, and they wait. */
export type FileHome = Pick<RecentProject, 'id' | 'path'> | null;

/** Answers the tokens that stand for the files in the prompt, at once; they are copied meanwhile. */
export function attachFiles(project: FileHome, files: readonly File[]): string[] {
  return files.map((file) => copyToken(file, project ? told(copyFile(project, file)) : undefined));
}

/** The same for the file of a slot, which has a token already. */
export const attachToSlot = (project: FileHome, file: File): string =>
  holdCopy(file, project ? told(copyFile(project, file)) : undefined);

/** A file that the person has used in another project. */
export function attachFromLibrary(
  project: FileHome,
  { kind, name, seconds, sha }: { sha: string; name: string; kind: MediaKind; seconds?: Seconds | undefined },
): string {
  if (!project) return writePillToken({ t: 'library', sha, name, kind, seconds });
  return copyToken({ name, kind }, told(copyFromLibrary(project, sha)));
}

export async function copyFile({ id }: NonNullable<FileHome>, file: File): Promise<ProjectPath> {
  const { files, note } = await importFiles(id, [file]);
  if (files[0] === undefined) throw new Error(note || `${file.name} could not be added.`);
  return files[0];
}

/** Files that a dialog of the app's has given, by their paths. */
export async function copyFromDisk(project: Folder, paths: readonly string[]): Promise<ProjectPath[]> {
  if (paths.length === 0) return [];
  const { files, notes } = await desktop.assets.import(project, [...paths]);
  if (files.length < paths.length) throw new Error(notes.join(' ') || 'Could not add those files.');
  return files.map(({ relPath }) => relPath);
}

export async function copyFromLibrary({ path }: NonNullable<FileHome>, sha: string): Promise<ProjectPath> {
  const { files, notes } = await desktop.media.libraryImport(path, sha);
  if (files[0] === undefined) throw new Error(notes.join(' ') || 'Could not add that media.');
  return files[0].relPath;
}

function told(copied: Promise<ProjectPath>): Promise<ProjectPath> {
  copied.catch((failure: unknown) =>
    noticeChannel('agent').showNotice(failureSentence(failure, 'Could not add that file.'), 'error'),
  );
  return copied;
}
