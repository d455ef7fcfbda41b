/*
 * Offers the button that sends a combined film, for as long as the project's combining state is
 * 'waiting' and names this very job. The send goes through actOnSync, and a failure ends as a
 * notice in the sync channel.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { failureSentence } from '../../frame/reports.ts';
import { actOnSync, isHeld, useSync } from '../syncStore.ts';
import { sendCombined } from './sendCombined.ts';

/** Under the run that made one film of two versions: it becomes the one that everyone gets. */
export function CombinedRun({ job: { id, projectPath } }: { job: AgentJob }) {
  const isWaiting = useSync(projectPath, ({ combining }) => combining?.at === 'waiting' && combining.jobId === id);
  const held = useSync(projectPath, isHeld);
  if (!isWaiting) return null;
  // The catch covers the whole send, so the promise that the click drops does not reject
  // unhandled.
  const send = () =>
    actOnSync(projectPath, () => sendCombined(projectPath)).catch((failure: unknown) =>
      noticeChannel('sync').showNotice(failureSentence(failure), 'error'),
    );
  return (
    <Button kind="solid" busy={held} onClick={() => void send()} className="self-start">
      {held ? 'Sending combined version' : 'Send combined version'}
    </Button>
  );
}
