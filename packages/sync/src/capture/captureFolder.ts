import { isExportRecord } from '@vantora/exports/exportMeta.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { CaptureProblem, OverLimit } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readRenderOutputs } from '@vantora/studio-server/files/renderOutputs.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { canonicalText } from '../manifest.ts';
import { PathPolicyError } from '../paths/pathPolicy.ts';
import { createSpellingRegister, noteFile } from '../paths/spellings.ts';
import type { PushLimits } from '../records.ts';
import type { Digests } from './digestRecord.ts';
import { createDigesting } from './digestFiles.ts';
import { overLimit } from './limits.ts';
import { walkFolder, type CapturedFile, type LeftOut } from './walkFolder.ts';

export type FolderState =
  | { at: 'captured'; canonical: string; sha256: string; waiting: ProjectPath[]; leftOut: LeftOut[] }
  | { at: 'problems'; problems: CaptureProblem[] }
  | { at: 'too-big'; over: OverLimit };

interface CaptureParts {
  /** The project's real path. */
  root: Folder;
  limits: Readonly<PushLimits>;
  /** What is known of the files; grows with what had to be read. */
  digests: Digests;
  signal?: AbortSignal;
  digest?: ReturnType<typeof createDigesting>;
}

const anyDigest = '0'.repeat(64);

/** Reads a project's folder for sending. Only for threads that may wait for the disk. */
export async function captureFolder({
  root,
  limits,
  digests,
  signal,
  digest = createDigesting(digests),
}: CaptureParts): Promise<FolderState> {
  const outputs = [...(await readRenderOutputs(root))].map((path) => path.replaceAll('\\', '/').replace(/\/$/, ''));
  // What this computer has exported is no part of the film.
  const isOutput = (path: ProjectPath) =>
    isExportRecord(path) || outputs.some((output) => path === output || path.startsWith(`${output}/`));
  const { files, problems, leftOut, waiting } = walkFolder(root, isOutput);
  if (!problems.length) problems.push(...problemsTogether(files));
  if (problems.length) return { at: 'problems', problems };

  // Digests are all of one length, so the manifest's size is known before anything is read.
  const measured = canonicalText({ files: files.map(({ path, size }) => ({ path, size, sha256: anyDigest })) });
  const over = overLimit(files, Buffer.byteLength(measured), limits);
  if (over) return { at: 'too-big', over };

  const synced = await digest(files, problems, signal);
  if (problems.length) return { at: 'problems', problems };
  const paths = new Set(synced.map(({ path }) => path));
  for (const path of digests.byPath.keys()) if (!paths.has(path)) digests.byPath.delete(path);
  const canonical = canonicalText({ files: synced });
  return { at: 'captured', canonical, sha256: contentHash(canonical), waiting, leftOut };
}

/** What is wrong with the files as a set. */
function problemsTogether(files: readonly CapturedFile[]): CaptureProblem[] {
  const register = createSpellingRegister();
  const problems = files.flatMap(({ path }): CaptureProblem[] => {
    try {
      noteFile(register, path);
      return [];
    } catch (failure) {
      if (!(failure instanceof PathPolicyError)) throw failure;
      return [{ path, problem: 'invalid-name', code: failure.code }];
    }
  });
  if (!files.some(({ path }) => path === FILM_PAGE)) problems.push({ path: FILM_PAGE, problem: 'no-entrypoint' });
  return problems;
}
