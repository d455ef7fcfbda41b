import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { codeOf, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { mkdir, readdir } from 'node:fs/promises';
import { join } from 'node:path';

import { isRecord } from '../projectFolder.ts';
import { folderNameFrom } from '../projectNames.ts';

export interface WorkspaceFolder {
  path: string;
  id: string;
  /** It belongs to the development site, whose ids may be those of other workspaces. */
  dev: boolean;
}

const noteName = '.vantora-workspace.json';
const fallbackLabel = 'Workspace';
const longestBytes = 255;
const mostTries = 20;

/** "Acme--ID": the label is for the person, and may be changed by hand; the id says whose folder it is. */
export function workspaceFolderName(label: string, id: string, { dev = false, nth = 1 } = {}): string {
  const suffix = `${nth > 1 ? ` ${nth}` : ''}--${id}${dev ? '.dev' : ''}`;
  const room = longestBytes - Buffer.byteLength(suffix);
  if (!/^\w+(?:-\w+)*$/.test(id) || room < fallbackLabel.length) {
    throw new Refusal("This workspace's id can't name a folder.");
  }
  const letters = Array.from(folderNameFrom(label));
  while (Buffer.byteLength(letters.join('')) > room) letters.pop();
  return (letters.join('').trim() || fallbackLabel) + suffix;
}

/** The workspaces' folders in `parent`, by name. Only a folder whose own note agrees with its name is one. */
export async function workspaceFoldersIn(parent: string): Promise<WorkspaceFolder[]> {
  const entries = await unlessMissing(readdir(parent, { withFileTypes: true }), []);
  const names = entries.filter((entry) => entry.isDirectory() && !entry.name.startsWith('.')).map(({ name }) => name);
  const found = names.sort().map(async (name) => {
    const [, id, dev] = /^.*--(\w+(?:-\w+)*)(\.dev)?$/.exec(name) ?? [];
    const path = join(parent, name);
    const note = id && (await readJsonOr(join(path, noteName), undefined).catch(() => undefined));
    return id && isRecord(note) && note.id === id ? [{ path, id, dev: dev !== undefined }] : [];
  });
  return (await Promise.all(found)).flat();
}

export async function findWorkspaceFolder(parent: string, id: string, dev: boolean): Promise<string | undefined> {
  return (await workspaceFoldersIn(parent)).find((folder) => folder.id === id && folder.dev === dev)?.path;
}

/** Finds or makes a workspace's folder. Nothing once `isCurrent` says that another account or workspace counts. */
export async function ensureWorkspaceFolder(
  parent: string,
  { id, label, dev }: { id: string; label: string; dev: boolean },
  isCurrent: () => boolean,
): Promise<string | undefined> {
  return withFileLock(join(parent, workspaceFolderName('', id, { dev })), async () => {
    for (let nth = 1; nth <= mostTries; nth++) {
      const found = await findWorkspaceFolder(parent, id, dev);
      if (!isCurrent()) return undefined;
      if (found) return found;
      const path = join(parent, workspaceFolderName(label, id, { dev, nth }));
      await mkdir(parent, { recursive: true });
      await mkdir(path).catch((failure: unknown) => {
        if (codeOf(failure) !== 'EEXIST') throw failure;
      });
      // An empty one is ours too: of a launch that was killed right here, or of another copy that is here now.
      if ((await readdir(path).catch(() => [''])).length) continue;
      await writeJson(join(path, noteName), { id });
      return path;
    }
    throw new Refusal('No folder name is free for this workspace.');
  });
}
