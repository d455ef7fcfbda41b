import type { ComponentPropsWithRef } from 'react';
import { classNames } from '../classNames.ts';

interface ScrubPinProps extends ComponentPropsWithRef<'button'> {
  /** Along the bar, 0 to 1. */
  at: number;
  /** An agent works on it. */
  live?: boolean | undefined;
}

/** A numbered comment on the `ScrubBar`. */
export function ScrubPin({ at, live, className, ...rest }: ScrubPinProps) {
  return (
    <button
      type="button"
      {...rest}
      className={classNames(
        'figures absolute top-px z-1 grid size-4 place-items-center rounded-full rounded-bl-[3px] text-[10px] leading-none font-title',
        live ? 'bg-accent text-on-accent' : 'bg-solid text-on-solid',
        className,
      )}
      style={{ left: `${at * 100}%` }}
    />
  );
}
