import type { ReactNode } from 'react';
import { classNames } from '../classNames.ts';

/** A dot is done, a red dot failed, the diamond is now. */
const marks = {
  done: 'before:top-2.5 before:-left-[17px] before:size-[5px] before:rounded-full before:bg-ink-3',
  failed: 'before:top-2.5 before:-left-[17px] before:size-[5px] before:rounded-full before:bg-failed',
  now: 'text-ink before:top-[9px] before:-left-[18.5px] before:size-2 before:rotate-45 before:rounded-[1.5px] before:bg-running',
};

interface RunStepProps {
  state: keyof typeof marks;
  /** How long it took, or takes so far. */
  time?: ReactNode;
  children: ReactNode;
}

export function RunStep({ state, time, children }: RunStepProps) {
  return (
    <li
      aria-current={state === 'now' ? 'step' : undefined}
      className={classNames(
        'relative flex min-h-[26px] items-center gap-[7px] before:absolute before:ring-3 before:ring-ground',
        state !== 'now' && 'text-ink-2',
        marks[state],
      )}
    >
      <span className="min-w-0 truncate">{children}</span>
      {time && <span className="figures ml-auto flex-none pl-2 text-micro text-ink-3">{time}</span>}
    </li>
  );
}
