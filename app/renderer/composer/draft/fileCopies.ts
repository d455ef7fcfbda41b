import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { referencesIn, replaceTokens, writeToken } from '../references/promptReference.ts';

interface Copy {
  file: File;
  copied?: Promise<ProjectPath>;
  path?: ProjectPath;
  failed?: true;
}

const copies = new Map<string, Copy>();

/**
 * A token for a file that is on its way into the project: the person writes on meanwhile. Without `copied` the file
 * waits for a project.
 */
export function copyToken(file: File, copied?: Promise<ProjectPath>): string {
  const id = crypto.randomUUID();
  const copy: Copy = { file, ...(copied && { copied }) };
  copies.set(id, copy);
  copied?.then(
    (path) => (copy.path = path),
    () => (copy.failed = true),
  );
  return writeToken({ t: 'file', path: '', name: file.name, kind: kindOf(file.name), copy: id });
}

export const heldFile = (copy: string): File | undefined => copies.get(copy)?.file;

const pictures = new Map<string, string>();

/** Shows a picture before it is in any project. */
export function heldPicture(copy: string): string | undefined {
  const file = heldFile(copy);
  if (!file) return undefined;
  if (!pictures.has(copy)) pictures.set(copy, URL.createObjectURL(file));
  return pictures.get(copy);
}

const copyIn = (words: string): string[] =>
  referencesIn(words).flatMap((reference) => (reference.t === 'file' && reference.copy ? [reference.copy] : []));

export const isCopying = (words: string): boolean => copyIn(words).length > 0;

/** Files that have arrived stand by their place; one that failed, or whose page was closed, is taken out. */
export function updateCopies(words: string): string {
  return replaceTokens(words, (reference) => {
    if (reference.t !== 'file' || !reference.copy) return undefined;
    const { failed, path } = copies.get(reference.copy) ?? { failed: true };
    if (failed) return '';
    return path && writeToken({ t: 'file', path, name: path.slice(path.lastIndexOf('/') + 1), kind: reference.kind });
  });
}

/** The words once all their files are in the project. Fails with the first copy that fails. */
export async function settleCopies(words: string): Promise<string> {
  await Promise.all(copyIn(words).flatMap((id) => copies.get(id)?.copied ?? []));
  return updateCopies(words);
}
