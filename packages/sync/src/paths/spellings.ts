import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { PathPolicyError } from './pathPolicy.ts';
import { comparisonKey } from './unicode.ts';

/** Names that some disk would take for one, among all files and folders of a project. */
export interface SpellingRegister {
  spellings: Map<string, string>;
  files: Set<string>;
  folders: Set<string>;
}

export const createSpellingRegister = (): SpellingRegister => ({
  spellings: new Map(),
  files: new Set(),
  folders: new Set(),
});

/** Takes in a file, or a folder on the way to it. */
function noteSpelling(
  { spellings, files, folders }: SpellingRegister,
  path: ProjectPath,
  { prefix, key, isFile }: { prefix: string; key: string; isFile: boolean },
): void {
  const spelling = spellings.get(key) ?? prefix;
  spellings.set(key, spelling);
  const isSame = spelling === prefix;
  if (isFile && files.has(key)) throw new PathPolicyError(isSame ? 'duplicate_path' : 'path_collision', path);
  if (!isSame) throw new PathPolicyError('path_collision', path);
  if ((isFile ? folders : files).has(key)) throw new PathPolicyError('file_directory_collision', path);
  (isFile ? files : folders).add(key);
}

/** A path with every folder on the way. */
export function noteFile(register: SpellingRegister, path: ProjectPath): void {
  for (let end = path.indexOf('/'); end !== -1; end = path.indexOf('/', end + 1)) {
    const prefix = path.slice(0, end);
    noteSpelling(register, path, { prefix, key: comparisonKey(prefix), isFile: false });
  }
  noteSpelling(register, path, { prefix: path, key: comparisonKey(path), isFile: true });
}
