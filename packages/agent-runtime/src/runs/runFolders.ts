import type { Attachment } from '@vantora/studio-contracts/chat/attachment.ts';
import { statSync } from 'node:fs';
import { isAbsolute, join, relative } from 'node:path';

/** An attachment that is a folder beside the project has its absolute path behind this. */
export const REFERENCE_PREFIX = 'reference:';

/** Folders beside the project that came with the request. */
function referenced(attachments: readonly Attachment[], kinds: readonly string[]): string[] {
  const paths = attachments
    .filter(({ kind, path }) => kinds.includes(kind) && path.startsWith(REFERENCE_PREFIX))
    .map(({ path }) => path.slice(REFERENCE_PREFIX.length).trim());
  return [...new Set(paths)].filter(
    (path) => isAbsolute(path) && statSync(path, { throwIfNoEntry: false })?.isDirectory(),
  );
}

function holds(folder: string, inner: string): boolean {
  const path = relative(folder, inner);
  return !path.startsWith('..') && !isAbsolute(path);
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
    readOnlyDirs: [
      ...new Set([...projects, ...locked.filter(outside), ...kits, join(project, 'references', 'moments')]),
    ],
  };
}

/** Files of the project that the person handed over with the words. */
export function attachedFiles(attachments: readonly Attachment[] = []): string[] {
  return attachments.filter(({ path }) => !path.startsWith(REFERENCE_PREFIX)).map(({ path }) => path);
}
