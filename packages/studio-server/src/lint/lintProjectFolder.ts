import { TEXT_FILE_BYTES } from '@vantora/core/limits.ts';
import type { LintResult } from '@vantora/core/lint/finding.ts';
import { lintProject } from '@vantora/core/lint/project/lintProject.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { listReadable } from '../files/projectFiles.ts';
import type { ProjectMediaFacts } from '../media/mediaFacts.ts';

/** Everything that is wrong with a project as it lies on the disk. `path` names another film than index.html. */
export async function lintProjectFolder(
  project: Folder,
  { factsOf }: Pick<ProjectMediaFacts, 'factsOf'>,
  path?: ProjectPath,
): Promise<LintResult> {
  const files = await listReadable(project);
  const readable = new Set(files.filter(({ size }) => size <= TEXT_FILE_BYTES).map((file) => file.path));
  return lintProject(
    {
      files: files.map((file) => file.path),
      async readText(file) {
        if (!readable.has(file)) return null;
        // It may have gone since, or belong to somebody else.
        return readInside(project, file).then(
          (bytes) => bytes.toString('utf8'),
          () => null,
        );
      },
      async mediaFacts(file) {
        const facts = await factsOf(project, file).catch(() => null);
        return facts && { seconds: facts.video?.seconds ?? facts.seconds, videoCodec: facts.video?.codec ?? null };
      },
    },
    path,
  );
}
