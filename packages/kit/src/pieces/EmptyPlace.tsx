/*
 * Fills an empty area with a centred title and, where given, the guide above it and a sentence and
 * actions below.
 */
import type { ReactNode } from 'react';
import { classNames } from '../classNames.ts';
import { Zibbo } from '../marks/Zibbo.tsx';

interface EmptyPlaceProps {
  /** What belongs here. */
  title: string;
  /** One sentence. */
  children?: ReactNode;
  /**
   * Laid out in a row below the sentence; without them no gap is left.
   */
  actions?: ReactNode;
  /** The guide may sit here, once on a screen. */
  zibbo?: boolean | undefined;
  /**
   * Joined to the built-in classes, for instance to give the box a height.
   */
  className?: string | undefined;
}

export function EmptyPlace({ title, children, actions, zibbo, className }: EmptyPlaceProps) {
  return (
    <div
      className={classNames(
        'flex flex-col items-center justify-center gap-1 rounded-panel bg-hover p-[18px] text-center text-tool',
        className,
      )}
    >
      {zibbo && <Zibbo />}
      <b className="text-body font-strong">{title}</b>
      {children && <span className="text-ink-2">{children}</span>}
      {actions && <span className="mt-2 flex gap-2">{actions}</span>}
    </div>
  );
}
