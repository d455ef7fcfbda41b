import type { MadeFile } from '@vantora/studio-contracts/making/creations.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { hashFile } from '@vantora/studio-server/files/hashing.ts';
import type { FileFacts } from '@vantora/studio-server/files/fileFacts.ts';
import { listReadable, readFacts } from '@vantora/studio-server/files/projectFiles.ts';
import { join } from 'node:path';

/** Where the files of creations lie now: those that were moved are known again by their content. */
export async function relocateFiles<Row extends { files: MadeFile[] }>(
  project: Folder,
  rows: readonly Row[],
): Promise<Row[]> {
  const taken = new Set(rows.flatMap(({ files }) => files.map(({ path }) => path)));
  let listed: Promise<FileFacts[]> | undefined;

  async function find(file: MadeFile): Promise<MadeFile> {
    if (await readFacts(project, file.path).catch(() => undefined)) return file;
    for (const { path, size } of file.sha ? await (listed ??= listReadable(project)) : []) {
      if (size !== file.bytes || taken.has(path) || (await hashFile(join(project, path), size)) !== file.sha) continue;
      taken.add(path);
      return { ...file, path };
    }
    return { ...file, missing: true };
  }

  const found: Row[] = [];
  for (const row of rows) {
    const files: MadeFile[] = [];
    for (const file of row.files) files.push(await find(file));
    found.push({ ...row, files });
  }
  return found;
}

/** Where the file that a paid call has brought lies now; nothing when the person has thrown it away. */
export async function findSaved(project: Folder, saved: MadeFile): Promise<ProjectPath | undefined> {
  const [now] = await relocateFiles(project, [{ files: [saved] }]);
  const [file] = now!.files;
  return file!.missing ? undefined : file!.path;
}
