import type { FileConflict, FileWrite, Written } from '@vantora/studio-contracts/history/write.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { contentVersion, missingVersion } from '@vantora/system/files/contentVersion.ts';
import {
  insideProject,
  readInside,
  removeInside,
  replaceUnder,
  writeInside,
} from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { isUtf8 } from 'node:buffer';
import { link } from 'node:fs/promises';
import { join } from 'node:path';
import { traceWrite } from '../diagnostics/traceWrite.ts';
import { backupBeforeChange } from './backups.ts';
import { withWriteNoted } from './cutShortWrites.ts';

interface Planned {
  path: ProjectPath;
  now: Buffer | undefined;
  after: string | null;
  /** A copy of what was there before. */
  backup?: ProjectPath;
}

const versionOf = (content: Buffer | string | null | undefined) =>
  content === undefined || content === null ? missingVersion : contentVersion(content);

const read = (project: Folder, path: ProjectPath) => unlessMissing(readInside(project, path));

function conflictOf({ path, now }: Planned): FileConflict {
  return {
    ok: false,
    error: `file conflict: ${path}`,
    path,
    currentVersion: versionOf(now),
    currentContent: now?.toString('utf8') ?? '',
  };
}

/** Every text is read as UTF-8, which turns the letters of another encoding into question marks: they must not be saved. */
function refuseSpoiling({ path, now, after }: Planned): void {
  if (now && after?.includes('\uFFFD') && !isUtf8(now))
    throw new Refusal(
      `${path} is not saved as UTF-8, so a change would spoil its letters. Save it as UTF-8, then try again.`,
    );
}

/**
 * Writes all files or none, each only where it still holds what the change was made from. A file that holds the wanted
 * text already counts as written.
 */
export async function writeTogether(
  project: Folder,
  writes: readonly FileWrite[],
): Promise<({ ok: true } & Pick<Written, 'files'>) | FileConflict> {
  const planned: Planned[] = [];
  for (const write of writes) {
    const now = await read(project, write.path);
    const plan = { path: write.path, now, after: write.after };
    const expected =
      'version' in write ? write.version === versionOf(now) : (now?.toString('utf8') ?? null) === write.before;
    if (!expected && versionOf(now) !== versionOf(write.after)) return conflictOf(plan);
    refuseSpoiling(plan);
    planned.push(plan);
  }
  return withWriteNoted(project, planned, () => writePlanned(project, planned));
}

async function writePlanned(project: Folder, planned: readonly Planned[]): ReturnType<typeof writeTogether> {
  const files: Written['files'] = [];
  const written: Planned[] = [];
  // Whatever may end the app between two files: no page names one that is not there yet, or not there any more.
  const orderOf = ({ now, after }: Planned) => (now === undefined ? 0 : after === null ? 2 : 1);
  try {
    for (const plan of planned.toSorted((a, b) => orderOf(a) - orderOf(b))) {
      const { path, now, after } = plan;
      if (versionOf(now) === versionOf(after)) {
        files.push({ path, changed: false, version: versionOf(now) });
        continue;
      }
      const backupPath = await backupBeforeChange(project, path).catch((cause: NodeJS.ErrnoException) => {
        throw Object.assign(new Error(`backup failed: ${cause.message}`, { cause }), { code: cause.code });
      });
      const late = await read(project, path);
      if (versionOf(late) !== versionOf(now)) {
        await putBack(project, written);
        return conflictOf({ ...plan, now: late });
      }
      written.push({ ...plan, ...(backupPath && { backup: backupPath }) });
      if (after === null) await removeInside(project, path);
      else {
        traceWrite(join(project, path), after);
        await writeInside(project, path, after);
      }
      files.push({ path, changed: true, version: versionOf(after), ...(backupPath && { backupPath }) });
    }
  } catch (failure) {
    const failures = await putBack(project, written);
    if (!failures.length) throw failure;
    throw new AggregateError([failure, ...failures], 'File mutation failed and rollback did not complete');
  }
  // As they were asked for.
  return { ok: true, files: planned.flatMap(({ path }) => files.find((file) => file.path === path) ?? []) };
}

async function putBack(project: Folder, written: readonly Planned[]): Promise<unknown[]> {
  const failures: unknown[] = [];
  for (const { path, now, backup } of written.toReversed())
    try {
      if (versionOf(await read(project, path)) === versionOf(now)) continue; // the write that failed
      // On a full disk there is room for a name, not for a text.
      const place = async (temporary: string) => link(await insideProject(project, backup!), temporary);
      const isBack = backup && (await replaceUnder(project, path, place).catch(() => undefined));
      if (isBack) continue;
      if (now) await writeInside(project, path, now);
      else await removeInside(project, path);
    } catch (failure) {
      failures.push(failure);
    }
  return failures;
}
