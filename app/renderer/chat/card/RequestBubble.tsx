/*
 * Shows a request as a bubble, with its staged rows above its words, and beside it the actions to
 * copy and edit, which appear on hover or focus. What was really sent comes before the job's own
 * text. Edit is there only if the parent hands over onEdit.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import { plainWords } from '../../composer/references/promptReference.ts';
import { StagedLine } from '../../composer/staged/StagedLine.tsx';
import { copyText } from '../../frame/copyText.ts';
import { SentWords } from './SentWords.tsx';

/**
 * RequestBubble cuts "ml-auto " out of this by its exact text, since its own wrapper already sets
 * it to the right. Keep the class at the front with its space, or the cut finds nothing.
 */
export const bubbleLook = 'ml-auto w-fit max-w-[84%] rounded-[13px] rounded-br-[4px] bg-chosen px-3 py-2 text-read';

/** What the person asked for. */
export function RequestBubble({ job, onEdit }: { job: AgentJob; onEdit?: (() => void) | undefined }) {
  const { ask, from, instruction, number, sent, status } = job;
  // Once sent exists its words count even when empty: a request of rows alone shows no text and no
  // Copy button, and does not fall back to instruction.
  const words = sent ? sent.words : (ask ?? instruction);
  return (
    <div className="group/ask flex items-end justify-end gap-0.5" data-request-number={number} data-status={status}>
      <span
        data-ask-actions
        className="flex flex-none opacity-0 transition-opacity group-hover/ask:opacity-100 focus-within:opacity-100"
      >
        {words.trim() && (
          <IconButton size="tool" label="Copy" onClick={() => void copyText(plainWords(words))}>
            <Icon name="copy" size={14} />
          </IconButton>
        )}
        {onEdit && (
          <IconButton size="tool" label="Edit" onClick={onEdit}>
            <Icon name="edit" size={14} />
          </IconButton>
        )}
      </span>
      <div className={bubbleLook.replace('ml-auto ', '')}>
        {from && <p className="text-tool text-ink-3">From {from}</p>}
        {sent && sent.rows.length > 0 && (
          <ul className={words.trim() ? 'mb-1.5 flex flex-col gap-1' : 'flex flex-col gap-1'}>
            {sent.rows.map((row, place) => (
              <li key={place} className="flex min-w-0 items-center gap-2">
                <StagedLine row={row} />
              </li>
            ))}
          </ul>
        )}
        {words.trim() && <SentWords text={words} />}
      </div>
    </div>
  );
}
