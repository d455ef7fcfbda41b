import { projectAddress } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import { hiddenFromMedia } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';

const nameOf = (path: ProjectPath) => path.slice(path.lastIndexOf('/') + 1);

/** ".mov", with the dot; empty for a name without an ending. */
export const endingOf = (path: ProjectPath): string => /(?<=.)\.[^.]+$/.exec(nameOf(path))?.[0] ?? '';

/** Where a file or folder would lie under the typed name. A file keeps its ending. `below`: the files of a folder. */
export function checkMediaName(
  old: ProjectPath,
  typed: string,
  isFolder = false,
  below: readonly ProjectPath[] = [],
): { path: ProjectPath } | { error: string } {
  // Many scripts write with marks, and macOS keeps even "é" as a letter and a mark.
  const name = typed.trim().normalize('NFC');
  if (!name) return { error: `Enter a ${isFolder ? 'folder' : 'file'} name.` };
  if (!/^[\p{L}\p{M}\p{N} ._~-]+$/u.test(name))
    return { error: 'Use letters, numbers, spaces, - _ . or ~ in the name.' };
  const path = old.slice(0, -nameOf(old).length) + name + (isFolder ? '' : endingOf(old));
  if (path.normalize('NFC') === old.normalize('NFC')) return { path: old };
  if (path === '.media') return { error: "Choose another name: this one is the agent's folder." };
  const isKeptOut = [path, ...below.map((file) => path + file.slice(old.length))].some(hiddenFromMedia);
  return isKeptOut ? { error: 'Choose another name: this one is kept out of the media list.' } : { path };
}

/** Whatever names the file goes on finding it. */
export async function renameMediaFile(
  projectId: string,
  old: ProjectPath,
  newPath: ProjectPath,
  isFolder = false,
  verb: 'rename' | 'move' = 'rename',
): Promise<{ ok: true } | { ok: false; message: string }> {
  const noun = isFolder ? 'folder' : 'file';
  const general = `Could not ${verb} this ${noun}. Try again.`;
  const answer = await fetch(projectAddress(projectId, 'files', old), {
    method: 'PATCH',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ newPath }),
  }).catch((failure: unknown) => {
    if (!(failure instanceof TypeError)) throw failure;
    console.error('media rename request failed', failure);
  });
  if (!answer) return { ok: false, message: general };
  if (answer.ok) return { ok: true };
  const { why } = (await answer.json().catch(() => ({}))) as { why?: unknown };
  const messages: Record<number, string | false> = {
    403:
      why === 'protected_path' &&
      `This ${noun} can't be ${verb}d here: other programs use ${isFolder ? 'files inside it' : 'it'}.`,
    404: `This ${noun} is no longer here. Reopen the project and choose it again.`,
    409: `“${nameOf(newPath)}” is already here. Choose another name.`,
    423: `Wait for the active run to finish, then ${verb} this ${noun}.`,
  };
  return { ok: false, message: messages[answer.status] || general };
}
