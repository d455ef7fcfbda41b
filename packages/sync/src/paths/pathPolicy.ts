import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import {
  canonicalRoots,
  invalidCharacter,
  limits,
  reservedSegment,
  sendRules,
  shortNameStems,
  storedRules,
} from './pathPolicy.data.ts';
import { comparisonKey, isAssigned } from './unicode.ts';

export type PathPolicyCode =
  | 'path_empty'
  | 'path_invalid_character'
  | 'path_unassigned_code_point'
  | 'path_not_nfc'
  | 'path_too_long'
  | 'path_not_relative'
  | 'path_empty_segment'
  | 'path_dot_segment'
  | 'segment_too_long'
  | 'segment_trailing_dot_or_space'
  | 'reserved_name'
  | 'segment_short_name'
  | 'reserved_path_alias'
  | 'excluded_path'
  | 'duplicate_path'
  | 'path_collision'
  | 'file_directory_collision';

/** Why a path cannot travel between computers. */
export class PathPolicyError extends Error {
  override name = 'PathPolicyError';
  readonly code: PathPolicyCode;
  readonly path: ProjectPath;
  readonly rule: string | undefined;
  /** Only one that the person can see. */
  readonly character: string | undefined;

  constructor(
    code: PathPolicyCode,
    path: ProjectPath,
    { rule, character }: { rule?: string; character?: string } = {},
  ) {
    super(`path policy: ${code}`);
    this.code = code;
    this.path = path;
    this.rule = rule;
    this.character = character;
  }
}

/** The names that a path is made of. */
function checkPathShape(path: ProjectPath): string[] {
  const refuse = (code: PathPolicyCode, character?: string) => {
    throw new PathPolicyError(code, path, character === undefined ? {} : { character });
  };
  if (path === '') refuse('path_empty');
  const [invalid] = invalidCharacter.exec(path) ?? [];
  if (invalid !== undefined)
    refuse(
      'path_invalid_character',
      limits.forbiddenCharacters.find((character) => character === invalid),
    );
  if (!isAssigned(path)) refuse('path_unassigned_code_point');
  if (path !== path.normalize('NFC')) refuse('path_not_nfc');
  if (Buffer.byteLength(path) > limits.maxPathBytes) refuse('path_too_long');
  if (path.startsWith('/')) refuse('path_not_relative');
  const names = path.split('/');
  if (names.includes('')) refuse('path_empty_segment');
  if (names.includes('.') || names.includes('..')) refuse('path_dot_segment');
  if (names.some((name) => Buffer.byteLength(name) > limits.maxSegmentBytes)) refuse('segment_too_long');
  if (names.some((name) => /[. ]$/.test(name))) refuse('segment_trailing_dot_or_space');
  return names;
}

/** Where many folders have one name, Windows makes it of two letters and four digits. */
const shortName = new RegExp(
  `^(?:${shortNameStems.map((stem) => `${stem}|${stem.slice(0, 2)}[\\da-f]{4}`).join('|')})~\\d+(?:\\.|$)`,
);

const ruleFor = (key: string, rules: typeof sendRules) => {
  const found = rules.find(({ pattern }) => pattern.test(key));
  if (!found) throw new Error("the path policy's catch-all rule did not match");
  return found;
};

/** Answers the path. `stored`: it is part of a snapshot that the service holds already. */
export function checkSyncedPath(path: ProjectPath, stored = false): ProjectPath {
  const names = checkPathShape(path);
  const keys = names.map(comparisonKey);
  if (keys.some((key) => reservedSegment.test(key))) throw new PathPolicyError('reserved_name', path);
  if (!stored && keys.some((key) => shortName.test(key))) throw new PathPolicyError('segment_short_name', path);
  if ((canonicalRoots.get(keys[0]!) ?? names[0]) !== names[0]) throw new PathPolicyError('reserved_path_alias', path);
  const { pattern, rule } = ruleFor(keys.join('/'), stored ? storedRules : sendRules);
  if (rule.action === 'reject') throw new PathPolicyError('excluded_path', path, { rule: rule.id });
  if (!pattern.test(path)) throw new PathPolicyError('reserved_path_alias', path, { rule: rule.id });
  return path;
}

/** What stays on each computer, a folder with all that is in it: it is left out without a word. */
export function staysHere(path: ProjectPath, isFolder: boolean): boolean {
  const key = comparisonKey(path);
  return ruleFor(isFolder ? `${key}/` : key, sendRules).rule.action === 'reject';
}

/** Those that may lie in a project of this computer. */
export const portableFiles = <File extends { path: ProjectPath }>(files: readonly File[]): File[] =>
  files.filter(({ path }) => {
    try {
      return checkSyncedPath(path) === path;
    } catch (failure) {
      if (failure instanceof PathPolicyError) return false;
      throw failure;
    }
  });
