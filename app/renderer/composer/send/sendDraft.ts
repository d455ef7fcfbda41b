import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import { isAtWork, jobState } from '@vantora/studio-contracts/jobs/jobState.ts';
import type { Folder, Seconds } from '@vantora/studio-contracts/units.ts';
import { useRuns } from '../../chat/runs/runList.ts';
import { withFacts } from '../../comments/stageComment.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { failureSentence } from '../../frame/reports.ts';
import { SendCancelled, agentForSend } from '../connect/connectAgent.ts';
import { draftOf, isEmptyDraft, putBack, takeDraft } from '../draft/draftStore.ts';
import { plainWords } from '../references/promptReference.ts';
import { sendRequest, type ChatRequest } from './sendRequest.ts';

interface SendOptions {
  playhead?: Seconds | undefined;
  more?: ChatRequest['more'];
  /** What is chosen in the film while the person writes. */
  about?: EditRow | undefined;
  /** The job that takes the words as a correction while it works. */
  steer?: string | undefined;
}

/**
 * Sends what the person has written. Whatever fails puts words, rows and files back into the draft of the project that
 * they came from, wherever the person is by then.
 */
export async function sendDraft(project: Folder, { about, playhead, more, steer }: SendOptions = {}): Promise<boolean> {
  const isEmpty = () => isEmptyDraft(draftOf(project).getState());
  if (isEmpty()) return false;
  // Until the agent is ready, the words stay where they were written.
  const waiting = steer ? undefined : agentForSend(project);
  if (waiting && (!(await isReady(waiting)) || isEmpty())) return false;
  const { editing, ...taken } = takeDraft(project);
  const at = playhead === undefined ? {} : { playhead };
  try {
    const words = plainWords(taken.words).trim() + (about ? ` (about “${about.label}”)` : '');
    const isTaken = steer && (await desktop.agent.steer(steer, words, at)) !== null;
    if (!isTaken) {
      const replaces = editing && (await clearForEdit(editing.jobId));
      await sendRequest({
        project,
        words: taken.words,
        rows: about ? [...taken.rows, about] : taken.rows,
        more: { ...at, ...(steer && { behind: steer }), ...(replaces && { replaces }), ...more },
      });
    }
    return true;
  } catch (failure) {
    putBack(project, { ...taken, rows: taken.rows.map(withFacts) });
    noticeChannel('agent').showNotice(failureSentence(failure), 'error');
    return false;
  }
}

async function isReady(agent: Promise<void>): Promise<boolean> {
  try {
    await agent;
    return true;
  } catch (failure) {
    if (!(failure instanceof SendCancelled)) noticeChannel('agent').showNotice(failureSentence(failure), 'error');
    return false;
  }
}

/**
 * An edited request and all that followed it step aside for the new one: what waits is taken back, what runs is
 * stopped. Answers what the new one replaces.
 */
async function clearForEdit(jobId: string): Promise<string[] | undefined> {
  const { runs } = useRuns.getState();
  const edited = [...runs.values()].find(({ id }) => id === jobId);
  if (!edited) return undefined;
  const later = [...runs.values()].filter(
    ({ chatStart, id, kind, startedAt }) =>
      id !== jobId && kind === 'run' && startedAt > edited.startedAt && chatStart?.id === edited.chatStart?.id,
  );
  const replaced: string[] = [];
  for (const job of [edited, ...later]) {
    if (jobState(job) === 'queued') await desktop.agent.unqueue(job.id);
    else {
      if (isAtWork(job)) await desktop.agent.cancel(job.id);
      replaced.push(job.id);
    }
  }
  return replaced.length > 0 ? replaced : undefined;
}
