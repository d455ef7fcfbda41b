import type { ReactNode } from 'react';
import { classNames } from '../classNames.ts';

/** A dot is done, a red dot failed, an empty one is to come, an amber one waits for the person; the diamond is now. */
const marks = {
  done: 'before:top-2.5 before:-left-[17px] before:size-[5px] before:rounded-full before:bg-ink-3',
  failed: 'before:top-2.5 before:-left-[17px] before:size-[5px] before:rounded-full before:bg-failed',
  todo: 'before:top-2.5 before:-left-[17px] before:size-[5px] before:rounded-full before:bg-raised before:outline before:outline-ink-3',
  waiting: 'text-ink before:top-[9px] before:-left-[18px] before:size-[7px] before:rounded-full before:bg-waiting',
  now: 'text-ink before:top-[9px] before:-left-[18.5px] before:size-2 before:rotate-45 before:rounded-[1.5px] before:bg-running',
};

interface RunStepProps {
  state: keyof typeof marks;
  /** How long it took, or takes so far. */
  time?: ReactNode;
  /** A quiet line below it. */
  detail?: ReactNode;
  children: ReactNode;
}

export function RunStep({ state, time, detail, children }: RunStepProps) {
  return (
    <li
      aria-current={state === 'now' ? 'step' : undefined}
      className={classNames(
        'relative before:absolute before:ring-3 before:ring-(--thread-ground,var(--ground))',
        state !== 'now' && state !== 'waiting' && 'text-ink-2',
        marks[state],
      )}
    >
      <span className="flex min-h-[26px] items-center gap-[7px]">
        <span className="min-w-0 truncate">{children}</span>
        {time && <span className="figures ml-auto flex-none pl-2 text-micro text-ink-3">{time}</span>}
      </span>
      {detail && <p className="-mt-1 pb-1.5 text-tool text-ink-3">{detail}</p>}
    </li>
  );
}
