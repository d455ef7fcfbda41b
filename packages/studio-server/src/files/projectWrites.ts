import type { HistoryStep } from '@vantora/studio-contracts/history/historyStep.ts';
import type { FileWrite, StepInfo, WriteAnswer } from '@vantora/studio-contracts/history/write.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import type { FileHistory } from '../history/fileHistory.ts';
import { PERSON, type Writer } from '../history/steps.ts';
import { withProjectLock } from './projectLock.ts';
import { writeTogether } from './writeTogether.ts';

export interface ProjectWritesParts {
  /** Nothing where none can be kept, as for a folder that another process has open. Writes go on without. */
  historyOf: (project: Folder) => Promise<FileHistory | undefined>;
  /** After a write that changed files, with the token it came with. */
  onWritten?: (written: { project: Folder; files: ProjectPath[]; token?: string }) => void;
}

export interface WriteOptions {
  who?: Writer;
  token?: string;
}

/** The one road by which the app changes a project's files: each call is one step of the history, or none. */
export function createProjectWrites({ historyOf, onWritten }: ProjectWritesParts) {
  /** Writes of one project run one after another, with a history or without. */
  async function change<Result>(
    project: Folder,
    info: StepInfo,
    paths: readonly ProjectPath[],
    work: () => Promise<{ result: Result; paths?: readonly ProjectPath[] }>,
    { who = PERSON, token }: WriteOptions = {},
  ): Promise<{ result: Result; step: HistoryStep | null }> {
    return withFileLock(
      project,
      async () => {
        const history = await historyOf(project);
        const touched = new Set(paths);
        const noting = async () => {
          const done = await work();
          for (const path of done.paths ?? []) touched.add(path);
          return done;
        };
        const done = history
          ? await history.record(who, info, paths, noting)
          : { ...(await withProjectLock(project, noting)), step: null };
        const files = history ? (done.step?.files.map(({ path }) => path) ?? []) : [...touched];
        if (files.length) onWritten?.({ project, files, ...(token !== undefined && { token }) });
        return { result: done.result, step: done.step };
      },
      { kind: 'write' },
    );
  }

  return {
    change,

    async write(
      project: Folder,
      info: StepInfo,
      files: readonly FileWrite[],
      options?: WriteOptions,
    ): Promise<WriteAnswer> {
      const paths = files.map(({ path }) => path);
      const work = async () => ({ result: await writeTogether(project, files) });
      const { result, step } = await change(project, info, paths, work, options);
      return result.ok ? { ok: true, entryId: step?.id ?? null, files: result.files } : result;
    },
  };
}

export type ProjectWrites = ReturnType<typeof createProjectWrites>;
