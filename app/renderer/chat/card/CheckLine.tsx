import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { sendOrTell } from '../../composer/send/sendRequest.ts';
import { checkWords } from '../model/checkWords.ts';

/** What was found, or that nothing could be looked for, takes a line of its own. Of a run that was undone it is no news. */
export const needsAttention = ({ check, undoEntryId }: AgentJob): boolean =>
  check !== undefined && !undoEntryId && /problems|unchecked/.test(checkWords(check).tone);

/** `canFix`: what was found is still about the film as it is. */
export function CheckLine({ canFix, job: { check, projectPath } }: { job: AgentJob; canFix: boolean }) {
  if (!check) return null;
  const { fix, lead, tone, words } = checkWords(check);
  return (
    <p role="status" data-turn-check={tone} className="flex items-start gap-1.5 text-tool text-ink-3">
      {tone !== 'checking' && (
        <Icon
          name={tone === 'clean' ? 'check' : 'warn'}
          size={13}
          className={`mt-0.5 flex-none ${lead ? 'text-failed' : ''}`}
        />
      )}
      <span className="min-w-0 flex-1 break-words">
        {lead && <b className="font-strong text-failed">{lead} · </b>}
        {words}
      </span>
      {fix && canFix && (
        <TextButton className="flex-none" onClick={() => void sendOrTell({ project: projectPath, words: fix })}>
          Fix it
        </TextButton>
      )}
    </p>
  );
}
