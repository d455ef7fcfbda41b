/*
 * Watches the events of the job table and hands each failed run to a listener, together with facts
 * gathered at that moment. The facts are looked up after the event, so the listener hears of the
 * run a little later.
 */
import { isAtWork } from '@vantora/studio-contracts/runs/jobState.ts';

import { guideFingerprint } from '@vantora/agents/guidance/coreGuide.ts';
import type { JobRecord } from './jobRecord.ts';
import type { JobTable } from './jobTable.ts';
import { folderForm, lastToolPlace } from './runMarks.ts';

async function failureFacts(job: JobRecord) {
  const { commandSize, features } = job.own.agent;
  return {
    lastTool: lastToolPlace(job),
    commandSize,
    folder: await folderForm(job.projectPath, process.env),
    guide: guideFingerprint(job.engine, { features, harness: features !== undefined }),
  };
}

/** Tells of each run that fails, once, with what may explain it. Answers the stop. */
export function onFailedRun(
  { find, onEvent }: Pick<JobTable, 'find' | 'onEvent'>,
  hear: (job: JobRecord, facts: Awaited<ReturnType<typeof failureFacts>>) => void,
): () => void {
  // Runs seen at work and not yet ended. `delete` answers true just once, so further events of the
  // same failed run tell nothing, and neither does a run that was never seen at work.
  const working = new Set<string>();
  return onEvent(({ job: shown }) => {
    if (isAtWork(shown)) working.add(shown.id);
    else if (working.delete(shown.id) && shown.status === 'failed') {
      // The event carries the job as it is shown; the facts need the record itself, with its `own`
      // part.
      const job = find(shown.id)!;
      void failureFacts(job).then((facts) => hear(job, facts));
    }
  });
}
