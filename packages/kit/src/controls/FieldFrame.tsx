/*
 * Stacks a label, the field and one line of words below it, where an error takes the place of the
 * hint and is announced as an alert.
 */
import type { ReactNode } from 'react';
import { classNames } from '../classNames.ts';

/** What stands around a field. The name stands above it, never inside. */
export interface FieldWords {
  label?: string | undefined;
  hint?: ReactNode;
  error?: ReactNode;
}

interface FieldFrameProps extends FieldWords {
  /**
   * The id of the input inside `children`. The words get it with "-words" added, the very name
   * that Field puts in aria-describedby, so both must change together.
   */
  id: string;
  className?: string | undefined;
  children: ReactNode;
}

export function FieldFrame({ id, label, hint, error, className, children }: FieldFrameProps) {
  return (
    <span className={classNames('flex min-w-0 flex-col gap-1.5 text-tool', className)}>
      {label && (
        <label htmlFor={id} className="text-ink-2">
          {label}
        </label>
      )}
      {children}
      {(error || hint) && (
        <span
          id={`${id}-words`}
          role={error ? 'alert' : undefined}
          className={classNames('text-micro', error ? 'text-failed' : 'text-ink-3')}
        >
          {error || hint}
        </span>
      )}
    </span>
  );
}
