/*
 * Undoes one entry of a project's history, on request together with the plan steps that came after
 * it. It waits until the history has settled, looks the entry up and hands all ids to a single
 * undo. Refusals come back as a reason to show; any other failure is thrown on.
 */
import { PLAN_LABEL } from '@vantora/podcast/clips/clipsRecord.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { HistoryRefusedError } from '@vantora/studio-server/history/refusals.ts';
import { PERSON } from '@vantora/studio-server/history/steps.ts';
import { withSettledHistory } from '@vantora/studio-server/history/withSettledHistory.ts';
import { isRefusal } from '@vantora/studio-contracts/refusal.ts';
import type { Host } from '../host.ts';
import { studioOf } from '../studio/studioService.ts';
import { podcastOf } from './podcastService.ts';

const laterChange = 'It was changed since. Undo what came after it first.';

/** Takes a cut back, byte by byte. `withPlans`: and the clips that were planned for it. */
export async function undoCut(
  host: Host,
  project: Folder,
  entryId: string,
  { withPlans = false }: { withPlans?: boolean } = {},
): Promise<{ ok: true } | { ok: false; reason: string }> {
  const podcast = podcastOf(host);
  const { histories } = studioOf(host);
  const busy = 'Undo is available once the work on this recording ends.';
  podcast.runs.assertIdle(project, busy);
  try {
    return await withSettledHistory(histories, project, async (history) => {
      // Work may have begun while the history settled, so the check from before the wait is made
      // again.
      podcast.runs.assertIdle(project, busy);
      const steps = history.list();
      const at = steps.findIndex(({ id }) => id === entryId);
      if (at < 0) return { ok: false, reason: "This change is no longer in the project's history." };
      if (steps[at]!.undone) return { ok: false, reason: 'That change is already undone.' };
      const plans = steps.slice(at + 1).filter(({ label, undone }) => label === PLAN_LABEL && !undone);
      // Newest first, the cut last: for the steps cut, plan A, plan B this gives plan B, plan A,
      // cut. Plans that are already undone were left out above.
      const ids = [...(withPlans ? plans.toReversed() : []), steps[at]!].map(({ id }) => id);
      const done = await history.undo(ids, PERSON);
      // Told whether or not the undo went through.
      podcast.tell(project);
      return done.ok ? { ok: true } : { ok: false, reason: laterChange };
    });
  } catch (failure) {
    if (isRefusal(failure) || failure instanceof HistoryRefusedError) return { ok: false, reason: failure.message };
    throw failure;
  }
}
