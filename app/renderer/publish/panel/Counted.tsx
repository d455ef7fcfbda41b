import type { ReactNode } from 'react';

interface CountedProps {
  label: string;
  count: number;
  limit: number;
  /** Counts only once it is nearly full. */
  isQuiet?: boolean;
  beside?: ReactNode;
  children: ReactNode;
}

/** A field with its name, and how much of what it takes is written. */
export function Counted({ beside, children, count, isQuiet = false, label, limit }: CountedProps) {
  const isOver = count > limit;
  return (
    <div>
      <span className="mb-1.5 flex items-baseline justify-between gap-2 text-ink-2">
        {label}
        {(!isQuiet || count > limit * 0.8) && (
          <span className={`figures ml-auto ${isOver ? 'text-failed' : 'text-ink-3'}`}>
            {count.toLocaleString()} / {limit.toLocaleString()}
          </span>
        )}
        {beside}
      </span>
      {children}
    </div>
  );
}
