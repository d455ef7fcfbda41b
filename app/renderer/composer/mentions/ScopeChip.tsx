import type { ReactNode } from 'react';

interface ScopeChipProps {
  children: ReactNode;
  on: boolean;
  /** It has nothing to show. */
  off?: boolean;
  onPress: () => void;
}

/** What a list of references is narrowed down to. */
export function ScopeChip({ children, off, on, onPress }: ScopeChipProps) {
  return (
    <button
      type="button"
      // The Tab key reaches them from within the words.
      tabIndex={-1}
      aria-pressed={on}
      disabled={off}
      onClick={onPress}
      className={`inline-flex h-tool items-center gap-1 rounded-control px-2 font-medium transition-colors hover:bg-hover aria-pressed:bg-chosen aria-pressed:text-ink ${off ? 'text-ink-off' : 'text-ink-2'}`}
    >
      {children}
    </button>
  );
}
