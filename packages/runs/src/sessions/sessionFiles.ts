import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { type Fields, parseObject } from '@vantora/agents/parsers/parser.ts';
import { open, readFile, readdir, realpath, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, join, sep } from 'node:path';

/** Where agents keep their own conversations. The app reads there and never writes. */
export interface SessionFolders {
  claude: Folder;
  codex: Folder;
  grok: Folder;
  home: Folder;
}

/** Tells a file that has not changed since it was read. */
export interface Watermark {
  mtimeMs: number;
  size: number;
}

const mostSessionBytes = 64 * 1024 * 1024;
const firstLineBytes = 256 * 1024;

/** `env` is the agent's own: another account keeps its conversations elsewhere. */
export function sessionFoldersOf(env: NodeJS.ProcessEnv): SessionFolders {
  const home = env.HOME || homedir();
  return {
    claude: env.VANTORA_CLAUDE_PROJECTS || join(env.CLAUDE_CONFIG_DIR || join(home, '.claude'), 'projects'),
    codex: env.VANTORA_CODEX_SESSIONS || join(env.CODEX_HOME || join(home, '.codex'), 'sessions'),
    grok: join(env.GROK_HOME || join(home, '.grok'), 'sessions'),
    home,
  };
}

/** Only such an id becomes a part of a path. */
export function isSessionFileId(id: unknown): id is string {
  return typeof id === 'string' && /^[\da-z][\da-z-]{7,79}$/i.test(id);
}

export const namesIn = (folder: Folder): Promise<string[]> => readdir(folder).catch(() => []);
export const truePath = (path: string): Promise<string> => realpath(path).catch(() => path);

async function firstFile(files: readonly string[]): Promise<string | undefined> {
  for (const file of files) if ((await stat(file).catch(() => undefined))?.isFile()) return file;
  return undefined;
}

/** One record for each line that is one. */
export async function readRecords(file: string, mostBytes = mostSessionBytes): Promise<Fields[]> {
  if ((await stat(file)).size > mostBytes) throw new Refusal('Session file is too large to open.');
  return recordsOf(await readFile(file, 'utf8'));
}

export const recordsOf = (text: string): Fields[] =>
  text
    .split('\n')
    .map(parseObject)
    .filter((record) => record !== undefined);

/** The records at the beginning of a file, without reading the rest. */
export async function readFirstRecords(file: string): Promise<Fields[]> {
  const handle = await open(file);
  try {
    const { buffer, bytesRead } = await handle.read(Buffer.alloc(firstLineBytes), 0, firstLineBytes, 0);
    return recordsOf(buffer.toString('utf8', 0, bytesRead));
  } finally {
    await handle.close();
  }
}

/** Claude Code names a folder after the one it worked in; macOS shows some of those with and without "/private". */
export function claudeFoldersOf({ claude }: SessionFolders, project: Folder): Folder[] {
  const spellings = project.startsWith('/private/') ? [project, project.slice('/private'.length)] : [project];
  return spellings.map((path) => join(claude, path.replaceAll(/[^\dA-Za-z]/g, '-')));
}

export async function findClaudeSession({ claude }: SessionFolders, id: string): Promise<string | undefined> {
  if (!isSessionFileId(id)) return undefined;
  return firstFile((await namesIn(claude)).map((name) => join(claude, name, `${id}.jsonl`)));
}

/** Newest first: the folders are named by date. */
export async function codexFiles(folder: Folder, most = Infinity, found: string[] = []): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  for (const entry of entries.toSorted((a, b) => (a.name < b.name ? 1 : -1))) {
    if (found.length >= most) break;
    if (entry.isDirectory()) await codexFiles(join(folder, entry.name), most, found);
    else if (entry.name.endsWith('.jsonl')) found.push(join(folder, entry.name));
  }
  return found;
}

export const codexIdOf = (file: string): string | undefined =>
  /([\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12})\.jsonl$/i.exec(file)?.[1]?.toLowerCase();

/** Grok may have been started above the project, but never counts for all that lies in the person's home. */
export async function findGrokSession(folders: SessionFolders, id: string, project: Folder) {
  const [home, inner] = await Promise.all([truePath(folders.home), truePath(project)]);
  for (const name of await namesIn(folders.grok)) {
    const entry = join(folders.grok, name);
    const written = (await readFile(join(entry, '.cwd'), 'utf8').catch(() => '')).trim();
    const place = await truePath(written || decoded(name));
    const holdsProject = inner === place || inner.startsWith(place + sep);
    if (!holdsProject || place === home || place === dirname(place)) continue;
    const file = await firstFile([join(entry, id, 'updates.jsonl')]);
    if (file) return file;
  }
  return undefined;
}

function decoded(name: string): string {
  try {
    return decodeURIComponent(name);
  } catch {
    return name;
  }
}
