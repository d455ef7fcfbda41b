import { projectAddress } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import { hiddenFromMedia } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';

const nameOf = (path: ProjectPath) => path.slice(path.lastIndexOf('/') + 1);

/** ".mov", with the dot; empty for a name without an ending. */
export const endingOf = (path: ProjectPath): string => /(?<=.)\.[^.]+$/.exec(nameOf(path))?.[0] ?? '';

/** The agent keeps what it makes in here. */
const AGENT_FOLDER = '.media';

const isKeptOut = (old: ProjectPath, path: ProjectPath, below: readonly ProjectPath[]) =>
  [path, ...below.map((file) => path + file.slice(old.length))].some(hiddenFromMedia);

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
  if (path === AGENT_FOLDER) return { error: "Choose another name: this one is the agent's folder." };
  return isKeptOut(old, path, below)
    ? { error: 'Choose another name: this one is kept out of the media list.' }
    : { path };
}

/** Where a file or folder would lie in another folder; '' is the project's own. `below`: the files of a folder. */
export function checkMediaMove(
  old: ProjectPath,
  target: ProjectPath,
  isFolder = false,
  below: readonly ProjectPath[] = [],
): { path: ProjectPath } | { error: string } {
  if (isFolder && old === AGENT_FOLDER) return { error: "The agent's folder stays here." };
  if (isFolder && `${target}/`.startsWith(`${old}/`)) return { error: 'A folder cannot go inside itself.' };
  const path = target ? `${target}/${nameOf(old)}` : nameOf(old);
  return isKeptOut(old, path, below) ? { error: 'Choose a folder shown in the media list.' } : { path };
}

type Answer = { ok: true } | { ok: false; message: string };

/** A file goes to one place at a time. By project and old path. */
const underWay = new Map<string, { newPath: ProjectPath; answer: Promise<Answer> }>();

/** Whatever names the file goes on finding it. */
export function renameMediaFile(
  projectId: string,
  old: ProjectPath,
  newPath: ProjectPath,
  isFolder = false,
  verb: 'rename' | 'move' = 'rename',
): Promise<Answer> {
  const key = `${projectId}\n${old}`;
  const before = underWay.get(key);
  if (before?.newPath === newPath) return before.answer;
  if (before) {
    const message = `“${nameOf(old)}” is just becoming “${before.newPath}”. Try again when it is there.`;
    return Promise.resolve({ ok: false, message });
  }
  const answer = askForRename(projectId, old, newPath, isFolder, verb).finally(() => underWay.delete(key));
  underWay.set(key, { newPath, answer });
  return answer;
}

async function askForRename(
  projectId: string,
  old: ProjectPath,
  newPath: ProjectPath,
  isFolder: boolean,
  verb: 'rename' | 'move',
): Promise<Answer> {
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
