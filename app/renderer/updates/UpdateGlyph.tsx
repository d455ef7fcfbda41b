/*
 * Draws the update's state as a round button with a ring, an icon and a tooltip, and opens the
 * card from it. cardOf decides nearly everything: the colour, the icon, whether the button counts
 * as disabled and whether the popover may open. Progress fills the ring only while installing; in
 * the other states it is full.
 */
import IconArrowDown from '@tabler/icons-react/icons/IconArrowDown';
import { classNames } from '@vantora/kit/classNames.ts';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import { Tooltip } from '@vantora/kit/popups/Tooltip.tsx';
import { useState } from 'react';
import { cardOf, UpdateCard } from './UpdateCard.tsx';
import { filledTo, glyphName, installWords, type GlyphStatus } from './updateWords.ts';

/** A ring that fills while the update comes. Pressed, it says what is in the way, if anything is. */
export function UpdateGlyph({ status }: { status: GlyphStatus }) {
  // Holds only what the popover last asked for. Whether it shows also depends on there being a
  // card, so it goes away by itself when the status no longer gives one.
  const [isOpen, setOpen] = useState(false);
  const card = cardOf(status);
  // A stall looks like a failure, with the same colour and warning sign, though its status is
  // still 'installing'.
  const isFailed = card === 'failed' || card === 'stalled';
  const filled = status.state === 'installing' ? filledTo(status) : 1;
  const name = glyphName(status);
  // Not every percent.
  const spoken = status.state === 'installing' ? installWords({ ...status, percent: undefined }) : name;
  // The status text sits outside the button and the popover, so a screen reader hears changes
  // without anything being opened. The button keeps its place in the tab order without a card,
  // since it is marked with aria-disabled and not really disabled; its name and tooltip stay
  // reachable.
  return (
    <>
      <span role="status" className="sr-only">
        {spoken}
      </span>
      <Popover
        open={isOpen && card !== undefined}
        onOpenChange={setOpen}
        align="end"
        aria-label={name}
        className="w-80 p-3.5! text-read"
        trigger={
          <button
            type="button"
            data-update-button
            data-update-glyph={card ?? 'coming'}
            aria-label={name}
            aria-disabled={card === undefined || undefined}
            className={classNames(
              'relative mx-1.5 grid size-control flex-none place-items-center rounded-full transition-colors',
              card && 'hover:bg-hover active:bg-press',
              isFailed ? 'text-failed' : 'text-ink',
            )}
          >
            <Tooltip label={name} side="bottom" disabled={isOpen && card !== undefined}>
              <span className="grid size-full place-items-center">
                <Ring filled={filled} look={isFailed ? 'text-failed' : card ? 'text-ink-3' : 'text-running'} />
                {isFailed && <Icon name="warn" size={15} />}
                {(card === 'held' || card === 'browser') && (
                  <Icon name={card === 'held' ? 'clock' : 'download'} size={15} />
                )}
                {!card && (
                  <span className="overflow-hidden">
                    <IconArrowDown aria-hidden size={15} stroke={1.75} className="motion-safe:animate-fall" />
                  </span>
                )}
              </span>
            </Tooltip>
          </button>
        }
      >
        <UpdateCard status={status} onDone={() => setOpen(false)} />
      </Popover>
    </>
  );
}

/**
 * Lays two equal circles over each other: the first is the whole track, the second a dash as long
 * as the filled part. A circle's stroke begins at three o'clock, so the drawing is turned back a
 * quarter to begin at the top.
 */
function Ring({ filled, look }: { filled: number; look: string }) {
  // A path length of 100 lets dashes be given in percent: a share of 0.42 becomes "42 100". Shares
  // outside 0 to 1 are clamped where the dash is written.
  const circle = { cx: 16, cy: 16, r: 14, pathLength: 100 };
  return (
    <svg
      aria-hidden
      viewBox="0 0 32 32"
      className="absolute inset-0 size-full -rotate-90 fill-none stroke-line-strong stroke-[2.4]"
    >
      <circle {...circle} />
      <circle
        {...circle}
        data-update-ring
        strokeLinecap="round"
        className={classNames('stroke-current transition-[stroke-dasharray] motion-reduce:transition-none', look)}
        strokeDasharray={`${Math.min(100, Math.max(0, filled * 100))} 100`}
      />
    </svg>
  );
}
