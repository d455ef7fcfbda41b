/*
 * Sets out one row as a line: its picture, its name, what is said of it, and its time. The wording
 * comes from stagedEditRow, which gets the row only after a file's length has been filled in where
 * it is known. When nothing is said, `ask` or else the place stands in, and `instead` overrides
 * them all.
 */
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type { SentRow } from '@vantora/studio-contracts/chat/editRow.ts';
import { PromptWords } from '../prompt/PromptText.tsx';
import { useChatPlace } from '../prompt/ReplyContext.ts';
import { plainWords } from '../references/promptReference.ts';
import { useSeconds } from '../strip/TileThumb.tsx';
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
  const { fileAddress } = useChatPlace();
  const { comment, file, moment } = row;
  const durationSeconds = useSeconds({
    kind: file?.kind,
    seconds: file?.durationSeconds,
    src: file && fileAddress(file.path),
  });
  // Makes a copy, so the row that was passed in stays unchanged.
  const known = file && durationSeconds ? { ...row, file: { ...file, durationSeconds } } : row;
  const { edited, kind, name, said, sub, where } = stagedEditRow(known);
  // A missing time becomes false and is left out, while 0 is still written as a time. The time is
  // shown at the end unless the name already contains it.
  const [from, to] = [moment, comment?.end].map((time) => time !== undefined && filmTime(time));
  // Holds the full text, since the visible line is cut to its width.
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
        {comment?.number !== undefined && <b className="figures">{comment.number}. </b>}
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
      {comment && from && !name.includes(from) && (
        <span className="figures flex-none text-micro text-ink-3">{to ? `${from} to ${to}` : from}</span>
      )}
    </>
  );
}
