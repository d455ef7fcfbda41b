/*
 * Gathers the last tool, the command size, the state of the project folder and a fingerprint of
 * the guide for a failed run; the folder is examined when this is called, not when the run began.
 */
import { guideFingerprint } from '@vantora/agents/guidance/coreGuide.ts';
import type { JobRecord } from '../jobRecord.ts';
import { folderForm, lastToolPlace } from '../runMarks.ts';

/** What may explain that a run failed. */
export async function failureFields(job: JobRecord) {
  const { commandSize, features } = job.own.agent;
  const { cloud, gone, linked, realDiffers } = await folderForm(job.projectPath, process.env);
  return {
    last_tool: lastToolPlace(job),
    command_size: commandSize,
    folder_gone: gone,
    folder_real_differs: realDiffers,
    folder_linked: linked,
    folder_cloud: cloud,
    guide: guideFingerprint(job.engine, { features, harness: features !== undefined }),
  };
}
