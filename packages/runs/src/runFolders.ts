import type { Attachment } from '@vantora/studio-contracts/chat/attachment.ts';
import { existsSync, statSync } from 'node:fs';
import { isAbsolute, join, relative, sep } from 'node:path';

/** An attachment that is a folder beside the project has its absolute path behind this. */
export const REFERENCE_PREFIX = 'reference:';

/** Folders beside the project that came with the request. */
export function referenced(attachments: readonly Attachment[], kinds: readonly string[]): string[] {
  const paths = attachments
    .filter(({ kind, path }) => kinds.includes(kind) && path.startsWith(REFERENCE_PREFIX))
    .map(({ path }) => path.slice(REFERENCE_PREFIX.length).trim());
  return [...new Set(paths)].filter(
    (path) => isAbsolute(path) && statSync(path, { throwIfNoEntry: false })?.isDirectory(),
  );
}

/** In the project: films of others that the person has pointed at, as they were then. */
export const momentCopies = '.vantora/refs/moments';
/** What the person has saved to make films from, and has pointed at. */
export const inspirationCopies = '.vantora/refs/inspirations';
const othersWork = [momentCopies, inspirationCopies, '.vantora/refs/films', 'references/moments'];

export function holds(folder: string, inner: string): boolean {
  const path = relative(folder, inner);
  return path.split(sep)[0] !== '..' && !isAbsolute(path);
}

/** What an agent may read beside its project, and what of it must stay as it is. */
export function runFolders(project: string, attachments: readonly Attachment[] = [], access: 'auto' | 'full' = 'auto') {
  const outside = (folder: string) => !holds(folder, project);
  const kits = referenced(attachments, ['kit-context']);
  const projects = referenced(attachments, ['project']).filter(outside);
  const folders = referenced(attachments, ['folder']).filter(outside);
  const locked = referenced(
    attachments.filter(({ readOnly }) => readOnly && access !== 'full'),
    ['folder'],
  );
  return {
    readDirs: [...new Set([...projects, ...folders, ...kits])],
    kitDirs: kits,
    readOnlyDirs: [
      ...new Set([...projects, ...locked.filter(outside), ...kits, ...othersWork.map((path) => join(project, path))]),
    ],
  };
}

/** The folders with a film, and so with a history, among those that a run may change beside its project. */
export function changeableFilms(
  project: string,
  attachments: readonly Attachment[] | undefined,
  access: 'auto' | 'full',
) {
  const { readDirs, readOnlyDirs } = runFolders(project, attachments, access);
  return readDirs.filter((folder) => !readOnlyDirs.includes(folder) && existsSync(join(folder, 'project.json')));
}

/** Files of the project that the person handed over with the words. */
export function attachedFiles(attachments: readonly Attachment[] = []): string[] {
  return attachments.filter(({ path }) => !path.startsWith(REFERENCE_PREFIX)).map(({ path }) => path);
}
