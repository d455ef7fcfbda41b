import type { ReactNode } from 'react';
import { classNames } from '../classNames.ts';

interface CountProps {
  /** What is being counted up now is read, not looked up. */
  strong?: boolean | undefined;
  children: ReactNode;
}

/** A number, length or age at the end of a row. */
export function Count({ strong = false, children }: CountProps) {
  return (
    <span
      className={classNames(
        'figures flex-none text-micro font-[520] whitespace-nowrap',
        strong ? 'text-ink' : 'text-ink-3',
      )}
    >
      {typeof children === 'number' ? children.toLocaleString('en-US') : children}
    </span>
  );
}
