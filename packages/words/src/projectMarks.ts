/*
 * Keeps one JSON object per project, from content hash to mark. Changes read, edit and write under
 * a lock on that file; plain reads take no lock and answer an empty object on failure.
 */
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readInside, writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { unlessDamaged } from '@vantora/system/files/retryWhileBusy.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { join } from 'node:path';

/** Small facts on a project's recordings, by their content: one file beside the film. What cannot be read counts for none. */
export function createProjectMarks<Mark>(file: ProjectPath) {
  async function known(project: Folder): Promise<Record<string, Mark>> {
    const marks: unknown = await unlessDamaged(
      readInside(project, file).then((bytes) => JSON.parse(bytes.toString('utf8'))),
      {},
    );
    return marks && typeof marks === 'object' ? { ...marks } : {};
  }

  const change = (project: Folder, edit: (marks: Record<string, Mark>) => boolean) =>
    withFileLock(join(project, file), async () => {
      // Read inside the lock, or two changes at once would each write back a state without the
      // other's mark. A read that rejects here also prevents the write.
      const marks = await known(project);
      if (edit(marks)) await writeJsonInside(project, file, marks);
    });

  return {
    read: (project: Folder) => known(project).catch((): Record<string, Mark> => ({})),
    set: (project: Folder, sha: string, mark: Mark) =>
      change(project, (marks) => {
        marks[sha] = mark;
        return true;
      }),
    // An unknown hash gives false, so the file is not rewritten.
    remove: (project: Folder, sha: string) => change(project, (marks) => sha in marks && delete marks[sha]),
  };
}
