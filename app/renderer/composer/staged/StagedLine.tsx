import type { SentRow } from '@vantora/studio-contracts/chat/editRow.ts';
import { PromptWords } from '../prompt/PromptText.tsx';
import { plainWords } from '../references/promptReference.ts';
import { RequestPicture } from './RequestPicture.tsx';
import { stagedEditRow } from './stagedEditRow.ts';

interface StagedLineProps {
  row: SentRow;
  /** Stands where nothing is said of it. */
  ask?: string | undefined;
  /** Stands in the place of what is said. */
  instead?: string | undefined;
}

/** What was picked, drawn or cut for a message, in one line with its picture. */
export function StagedLine({ ask, instead, row }: StagedLineProps) {
  const { edited, kind, name, said, sub, where } = stagedEditRow(row);
  const title = [[name, plainWords(said), where].filter(Boolean).join(' '), sub].filter(Boolean).join('\n');
  return (
    <>
      <RequestPicture row={row} />
      <span
        title={title}
        data-kind={kind}
        data-private={kind === 'comment' || kind === 'review' || undefined}
        className="min-w-0 flex-1 truncate"
      >
        <span className="font-medium">{name}</span>{' '}
        {said && !instead ? (
          <span className="text-ink-2">
            <PromptWords text={said} />
          </span>
        ) : (
          <span className="text-ink-3">{instead ?? ask ?? where}</span>
        )}
        {edited && <span className="text-ink-3"> (edited)</span>}
      </span>
    </>
  );
}
