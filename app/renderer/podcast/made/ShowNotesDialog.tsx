/*
 * Shows an episode's notes in a dialog and copies them as plain text. The dialog and the copied
 * text are built separately from the same notes: the dialog shows title, summary, key points and
 * quotes, while notesText also writes the chapters with their times. A change to one does not
 * reach the other.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { Dialog } from '@vantora/kit/popups/Dialog.tsx';
import type { ShowNotes } from '@vantora/studio-contracts/podcast/episode.ts';
import { useState } from 'react';
import { copyText } from '../../frame/copyText.ts';

/** As they are pasted below an episode. */
function notesText({ chapters, keyPoints, quotes, summary, title }: ShowNotes): string {
  // Empty parts join to an empty string and are filtered out, so the text never has a gap where,
  // say, the quotes would be. The parts that remain are set apart by one blank line.
  return [
    title,
    summary,
    chapters.map((one) => `${filmTime(one.time, 0)} ${one.title}`).join('\n'),
    keyPoints.map((point) => `• ${point}`).join('\n'),
    quotes.map(({ speaker, text }) => `“${text}”${speaker ? `, ${speaker}` : ''}`).join('\n'),
  ]
    .filter(Boolean)
    .join('\n\n');
}

export function ShowNotesDialog({ notes }: { notes: ShowNotes }) {
  // Takes what copyText resolves to, so the tick stands for its answer and not for the press.
  // Opening or closing the dialog resets it.
  const [isCopied, setCopied] = useState(false);
  const { keyPoints, quotes, summary, title } = notes;
  return (
    <Dialog
      trigger={
        <Button size="tool" className="-mr-2">
          Show notes
        </Button>
      }
      title={title || 'Show notes'}
      description={summary}
      className="w-[520px]"
      onOpenChange={() => setCopied(false)}
      actions={
        <Button
          kind="solid"
          size="home"
          icon={<Icon name={isCopied ? 'check' : 'copy'} />}
          onClick={() => void copyText(notesText(notes)).then(setCopied)}
        >
          {isCopied ? 'Copied' : 'Copy all'}
        </Button>
      }
    >
      <div className="select-text">
        {keyPoints.length > 0 && (
          <ul className="mt-4 list-disc pl-4.5">
            {keyPoints.map((point) => (
              <li key={point}>{point}</li>
            ))}
          </ul>
        )}
        {quotes.length > 0 && (
          <ul className="mt-4 flex flex-col gap-1.5">
            {quotes.map(({ speaker, text, time }) => (
              <li key={time} data-podcast-quote className="flex gap-3">
                <span className="figures w-11 flex-none text-ink-3">{filmTime(time, 0)}</span>
                <span>
                  “{text}”{speaker && <span className="text-ink-2">, {speaker}</span>}
                </span>
              </li>
            ))}
          </ul>
        )}
      </div>
    </Dialog>
  );
}
