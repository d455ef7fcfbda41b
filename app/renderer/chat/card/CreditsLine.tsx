/*
 * Tells how many credits a chat has used up to and including one run. The same component serves
 * two places, and its part prop says which one is drawing; for a run with credits exactly one of
 * them shows something. With the flag on and paid items in the run, the line becomes the button of
 * a list that folds out, otherwise it is plain text.
 */
import { FoldButton } from '@vantora/kit/controls/FoldButton.tsx';
import { Count } from '@vantora/kit/marks/Count.tsx';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { useId, useState } from 'react';
import { useFlag } from '../../frame/flags.ts';
import { MediaTiles } from '../files/MediaTiles.tsx';
import { unfold } from '../list/reveal.ts';
import { creditsBefore, creditsOf } from '../model/credits.ts';
import { useRuns } from '../../runs/runList.ts';

/**
 * Gives "1 credit", "0 credits" and "1,200 credits".
 */
const creditWords = (count: number) => `${count.toLocaleString('en-US')} credit${count === 1 ? '' : 's'}`;

/** What the chat has used up to this run: a line beside its buttons, or above them a receipt where it paid for things. */
export function CreditsLine({ job, part }: { job: AgentJob; part: 'line' | 'receipt' }) {
  const own = creditsOf(job);
  // Added to what this run used: 40 before and 12 now read as 52 credits. A run without credits of
  // its own skips the sum.
  const before = useRuns(({ runs }) => (own ? creditsBefore(job, runs.values()) : 0));
  // An empty list of paid items counts as none, so a receipt never opens onto nothing.
  const hasReceipt = useFlag('desktop-credits-receipt') && Boolean(own?.paid?.length);
  const [open, setOpen] = useState(false);
  const listId = useId();
  // Comes after the hooks, which React needs in the same order on every render. The line stands
  // back when there is a receipt, and the receipt when there is none.
  if (!own || hasReceipt !== (part === 'receipt')) return null;
  const line = (
    <span
      // In a button it would be no part of that one's name.
      role={hasReceipt ? undefined : 'status'}
      data-credits-line
      className={`figures text-tool ${hasReceipt ? '' : 'mr-auto pl-2 text-ink-3'}`}
    >
      This chat used {creditWords(before + own.used)}
    </span>
  );
  // Past this point own.paid is known to have entries, which the list below relies on.
  if (!hasReceipt) return line;
  return (
    <div data-credits-receipt>
      <FoldButton
        open={open}
        aria-controls={listId}
        onClick={({ currentTarget }) => unfold(currentTarget, () => setOpen(!open))}
      >
        {line}
      </FoldButton>
      {open && (
        <ol id={listId} className="flex flex-col gap-2 pb-1 text-tool">
          {own.paid!.map(({ credits, files = [], how, what = 'Made for this film' }, place) => (
            <li key={place} className="flex flex-col gap-1">
              <p className="flex items-baseline gap-2">
                <span className="min-w-0 flex-1">
                  {what}
                  <span className="block text-ink-3">{how}</span>
                </span>
                {credits !== undefined && (
                  <span data-step-tag>
                    <Count>{creditWords(credits)}</Count>
                  </span>
                )}
              </p>
              {files.length > 0 && <MediaTiles files={files.map((path) => ({ path }))} />}
            </li>
          ))}
        </ol>
      )}
    </div>
  );
}
