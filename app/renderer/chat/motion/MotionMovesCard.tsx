/*
 * Shows a card of possible moves with a live preview, lets the person look at one or compare them
 * all, and sends the chosen one's prompt as a new request. The pick is not kept in the card: it is
 * read back from the run list, by the run whose `motionFrom` is this job. Once such a run matches
 * an option, the card shrinks to one line naming it. Until then the card is open while it is the
 * last one, unless the person has opened or hidden it.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { MotionCard } from '@vantora/studio-contracts/runs/motionCard.ts';
import { useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { useRuns } from '../../runs/runList.ts';
import { sendFromCard } from '../sendFromCard.ts';
import { usePress } from '../usePress.ts';
import { MoveStage } from './MoveStage.tsx';

/** Ways in which something could move, each to be seen before it is asked for. */
export function MotionMovesCard({ card, isLast, job }: { job: AgentJob; card: MotionCard; isLast: boolean }) {
  const { options, title } = card;
  // Gives the instruction of the first run that came from this card, or undefined while there is
  // none.
  const pickedPrompt = useRuns(
    ({ runs }) => [...runs.values()].find(({ motionFrom }) => motionFrom === job.id)?.instruction,
  );
  // Matched by prompt text, as the run's instruction is compared and no option id. Without a run
  // the right side is undefined, which equals no prompt, so nothing counts as picked.
  const picked = options.find(({ prompt }) => prompt.trim() === pickedPrompt?.trim());
  // Undefined until the person folds or unfolds the card; until then `isLast` decides. After that
  // their choice holds, even when a later card arrives.
  const [isWanted, setWanted] = useState<boolean>();
  const [comparing, setComparing] = useState(false);
  // The card needs at least one option: an empty list would throw here.
  const [shownId, setShownId] = useState(options[0]!.id);
  // Falls back to the first option if the shown id is no longer among them.
  const shown = options.find(({ id }) => id === shownId) ?? options[0]!;
  const { busy, press } = usePress();
  // Sits on the root of both the folded and the open form, so `fold` can look for a button in
  // whichever is there.
  const whole = useRef<HTMLDivElement>(null);

  function fold(isOpen: boolean) {
    // The button that was pressed vanishes with the old form. Rendering at once puts the new form
    // in the page before the next line searches it; without `flushSync` the search would still run
    // in the old one, and focus would be lost.
    flushSync(() => setWanted(isOpen));
    whole.current!.querySelector('button')?.focus();
  }

  // A pick folds the card whatever `isWanted` says, and then there is no way offered to unfold it.
  // This return has to stay below the hooks, which must run on every render.
  if (picked || !(isWanted ?? isLast)) {
    return (
      <div ref={whole} data-motion-card-folded className="flex items-baseline gap-2 text-tool text-ink-3">
        {picked ? `Picked · ${picked.name}` : 'Moves hidden'}
        {!picked && <TextButton onClick={() => fold(true)}>Show the moves again</TextButton>}
      </div>
    );
  }
  // Shared by the comparison grid and the list, so both mark and change the same `shownId`, and a
  // choice made in one holds in the other.
  const choice = (id: typeof shownId) => ({
    type: 'button' as const,
    'aria-pressed': id === shown.id,
    onClick: () => setShownId(id),
  });
  return (
    <div ref={whole} role="group" aria-label={title} data-motion-card className="flex flex-col gap-1.5">
      <header className="flex items-center gap-1">
        {comparing && (
          <IconButton size="tool" label="Back" className="-ml-1.5" onClick={() => setComparing(false)}>
            <Icon name="chevronLeft" size={14} />
          </IconButton>
        )}
        <h3 className="min-w-0 flex-1 font-strong text-balance">{title}</h3>
        <IconButton size="tool" label="Hide the moves" className="-mr-1.5" onClick={() => fold(false)}>
          <Icon name="close" size={14} />
        </IconButton>
      </header>
      <div className="group/stage relative">
        {comparing ? (
          <div className="grid grid-cols-2 gap-2">
            {options.map(({ id, name }) => (
              <button
                key={id}
                {...choice(id)}
                className="group min-w-0 rounded-[8px] text-left text-tool text-ink-2 aria-pressed:font-strong aria-pressed:text-ink"
              >
                <span className="block rounded-[8px] outline-offset-1 outline-ink group-aria-pressed:outline-2">
                  <MoveStage card={card} move={id} />
                </span>
                <span className="block truncate pt-1">{name}</span>
              </button>
            ))}
          </div>
        ) : (
          <MoveStage card={card} move={shown.id} />
        )}
        {options.length > 1 && (
          <button
            type="button"
            aria-pressed={comparing}
            onClick={() => setComparing(!comparing)}
            className="absolute top-1.5 right-1.5 h-5 rounded-pill bg-scrim-film px-2 text-micro font-strong text-film opacity-0 transition-opacity group-focus-within/stage:opacity-100 group-hover/stage:opacity-100 aria-pressed:opacity-100"
          >
            {comparing ? 'Comparing' : 'Compare'}
          </button>
        )}
      </div>
      {!comparing && (
        <div className="-mx-1.5">
          {options.map(({ id, line, name }) => (
            <button
              key={id}
              {...choice(id)}
              title={line}
              className="flex h-control w-full items-center gap-2 rounded-control px-1.5 text-left transition-colors hover:bg-hover aria-pressed:bg-chosen"
            >
              <span className="flex-none font-strong">{name}</span>
              <span className="truncate text-tool text-ink-2">{line}</span>
            </button>
          ))}
        </div>
      )}
      <Button
        kind="solid"
        size="tool"
        className="self-start"
        busy={busy}
        onClick={() => press(() => sendFromCard(job, shown.prompt, { motionFrom: job.id }))}
      >
        Use {shown.name}
      </Button>
    </div>
  );
}
