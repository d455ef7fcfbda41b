import type { LookAlong, LookAt } from '@vantora/footage/faces/face.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { type LipPass, lipsAgain, matchLips, type MatchParts } from '../lips/lipsStage.ts';
import type { FaceStore } from './faceStore.ts';
import type { LargerPerformance } from './finishReperformed.ts';
import { readJob, type ReperformJob } from './job.ts';
import { leakTest } from './leakTest.ts';
import type { MakeMatte } from './motionGuide.ts';

/** What this computer can do with people in footage. */
export interface Performers {
  lookAt: LookAt;
  lookAlong: LookAlong;
  matte?: MakeMatte | undefined;
  /** Nothing where this computer has none. */
  lipPass?: () => Promise<LipPass | undefined>;
  faces: FaceStore;
  /** Whether the person may do that to whoever was filmed. */
  mayReplace: (project: Folder, job: ReperformJob) => Promise<boolean>;
  /** Takes a file out of the project, so that the person can take it back. */
  removeFile: (project: Folder, path: ProjectPath) => Promise<void>;
}

/** What was done to a re-performance, for its larger copy. */
export const largerPerformance = (
  project: Folder,
  { faces, lipPass, lookAt, removeFile }: Performers,
  parts: Omit<MatchParts, 'lipPass' | 'save'>,
): LargerPerformance => ({
  async leaks({ assembly, job, references }, source, { file, seconds }) {
    const { signal } = parts;
    const known = await faces.facesOf(job, { project, references, source, shots: assembly.shots, signal });
    return leakTest(lookAt, file, known, signal, seconds);
  },
  removeFile: async (path) => removeFile(project, path),
  async matchLips({ job: id }, source, { file, name }) {
    const job = await readJob(project, id);
    if (!job?.lips?.kept) return { file };
    const larger: ReperformJob & Pick<Required<ReperformJob>, 'lips'> = {
      ...job,
      name,
      done: { file, seconds: source.seconds },
      lips: lipsAgain(job.lips),
    };
    await matchLips(project, larger, source, { ...parts, lipPass: await lipPass?.(), save: async () => undefined });
    if (larger.lips.kept === undefined)
      return { file, note: "The lips of the 2k copy couldn't be matched to the source's mouth again." };
    return { file: larger.lips.file ?? file };
  },
});
