import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import { sendOrTell } from '../../composer/send/sendRequest.ts';
import { checkWords } from '../model/checkWords.ts';

export function CheckLine({ job: { check, projectPath } }: { job: AgentJob }) {
  if (!check) return null;
  const { fix, lead, tone, words } = checkWords(check);
  return (
    <p role="status" data-check={tone} className="flex items-baseline gap-2 text-tool text-ink-3">
      <span className="min-w-0 flex-1">
        {lead && <b className="font-strong text-failed">{lead}: </b>}
        {words}
      </span>
      {fix && <TextButton onClick={() => void sendOrTell({ project: projectPath, words: fix })}>Fix</TextButton>}
    </p>
  );
}
