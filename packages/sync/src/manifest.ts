/*
 * Turns an unknown JSON value into a manifest that can be trusted by type, or refuses it with a
 * list of violations. The top-level checks and the checks on file entries add to one shared array,
 * so a single error can report several faults. Only when that array is empty are the files sorted
 * and written as canonical text, which is then hashed. The digest therefore depends on the
 * content, not on the order or spacing in which the document arrived.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { checkSyncedPath, PathPolicyError } from './paths/pathPolicy.ts';
import { createSpellingRegister, noteFile } from './paths/spellings.ts';
import type { CheckedManifest, SyncedFile, SyncManifest } from './records.ts';

/** What storage takes as one file anywhere; a workspace allows less. */
const largestFileBytes = 5 * 2 ** 40;

/**
 * Has a path only when the fault lies in a file entry whose path is a string.
 */
export interface Violation {
  code: string;
  path?: ProjectPath;
}

/**
 * The tuple type demands at least one violation, since message and `code` are taken from the
 * first.
 */
export class ManifestError extends Error {
  override name = 'ManifestError';
  readonly violations: Violation[];
  readonly code: string;

  constructor(violations: [Violation, ...Violation[]]) {
    super(`sync manifest: ${violations[0].code}`);
    this.violations = violations;
    this.code = violations[0].code;
  }
}

type Fields = Record<string, unknown>;
const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value);
const hasOthers = (value: Fields, known: string[]) => Object.keys(value).some((name) => !known.includes(name));

/** Checks what the service sends, or is about to get. `stored`: it holds this manifest already. */
export function checkManifest(document: unknown, stored = false): CheckedManifest {
  // Without an object there are no fields to look at, so this fault stands alone.
  if (!isRecord(document)) throw new ManifestError([{ code: 'invalid_schema' }]);
  const violations: Violation[] = [];
  const { format_version: version, entrypoint, files } = document;
  if (!Number.isInteger(version)) violations.push({ code: 'invalid_schema' });
  else if (version !== 1) violations.push({ code: 'unsupported_format_version' });
  if (typeof entrypoint !== 'string') violations.push({ code: 'invalid_schema' });
  else if (entrypoint !== FILM_PAGE) violations.push({ code: 'invalid_entrypoint' });
  if (hasOthers(document, ['format_version', 'entrypoint', 'files'])) violations.push({ code: 'unknown_member' });
  // Adds its findings to `violations`, so it has to run before the list is examined below.
  const checked = Array.isArray(files) ? checkFiles(files, stored, violations) : [];
  if (!Array.isArray(files)) violations.push({ code: 'invalid_schema' });
  const [first, ...others] = violations;
  if (first) throw new ManifestError([first, ...others]);
  // Comes after the throw above because refused entries are missing from `checked`: a bad hash on
  // the entry page would otherwise be reported as a page not listed.
  if (!checked.some(({ path }) => path === FILM_PAGE)) throw new ManifestError([{ code: 'entrypoint_not_listed' }]);
  return manifestOf(checked);
}

function checkFiles(files: unknown[], stored: boolean, violations: Violation[]): SyncedFile[] {
  // One register serves the whole list, so each entry is judged against those before it. Of two
  // equal paths, the second gets `duplicate_path`.
  const register = createSpellingRegister();
  return files.flatMap((file) => {
    // An entry is kept only if the count has not grown by the end; the casts in the return rest on
    // that.
    const before = violations.length;
    if (!isRecord(file) || typeof file.path !== 'string') {
      violations.push({ code: 'invalid_schema' });
      return [];
    }
    const { path, sha256, size } = file;
    const refuse = (code: string) => violations.push({ code, path });
    try {
      checkSyncedPath(path, stored);
      noteFile(register, path);
    } catch (failure) {
      // Policy failures become violations; anything else is a fault of the program and goes on to
      // the caller.
      if (!(failure instanceof PathPolicyError)) throw failure;
      refuse(failure.code);
    }
    if (typeof sha256 !== 'string') refuse('invalid_schema');
    else if (!/^[\da-f]{64}$/.test(sha256)) refuse('invalid_sha256');
    // A size of 1.5 is `invalid_schema`, -1 is `invalid_size`; zero and the limit itself pass.
    if (!Number.isInteger(size)) refuse('invalid_schema');
    else if ((size as number) < 0 || (size as number) > largestFileBytes) refuse('invalid_size');
    if (hasOthers(file, ['path', 'sha256', 'size'])) refuse('unknown_member');
    return violations.length === before ? [{ path, sha256: sha256 as string, size: size as number }] : [];
  });
}

/**
 * Compares UTF-16 code units, not by locale, so "B.png" comes before "a.png" on every computer. It
 * has no answer for equal paths, which the register has already refused.
 */
const byPath = (one: { path: string }, other: { path: string }) => (one.path < other.path ? -1 : 1);

/**
 * The one text of a manifest, from which the service makes the same digest: members and files in alphabetical order, no
 * space between them.
 */
export function canonicalText({ files }: Pick<SyncManifest, 'files'>): string {
  // JSON.stringify keeps insertion order, so the order of members written here is part of the
  // digest.
  const entries = files.toSorted(byPath).map(({ path, sha256, size }) => ({ path, sha256, size }));
  return JSON.stringify({ entrypoint: FILM_PAGE, files: entries, format_version: 1 });
}

/** Of files that have been checked. */
export function manifestOf(files: SyncedFile[]): CheckedManifest {
  const canonical = canonicalText({ files });
  return { document: JSON.parse(canonical) as SyncManifest, canonical, sha256: contentHash(canonical) };
}
