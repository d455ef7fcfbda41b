import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { useEffect, useEffectEvent, useState } from 'react';

/** So long a press can be taken back where it was made. Milliseconds. */
const BURNS = 8_000;

interface ResolveFuseProps {
  isResolved: boolean;
  /** Both answer whether it went well. */
  onResolve: () => Promise<boolean>;
  onUndo: () => Promise<boolean>;
  /** It is taken away while the press can still be taken back. */
  onLeft: () => void;
  /** Long after it was settled. */
  onReopen: (() => void) | undefined;
}

/** Settles a comment, and for a moment takes that back. */
export function ResolveFuse({ isResolved, onLeft, onReopen, onResolve, onUndo }: ResolveFuseProps) {
  const [burns, setBurns] = useState(false);
  useEffect(() => {
    if (!burns) return;
    const timer = setTimeout(setBurns, BURNS, false);
    return () => clearTimeout(timer);
  }, [burns]);
  const leave = useEffectEvent(() => burns && onLeft());
  useEffect(() => () => void leave(), []);
  if (burns) {
    return (
      <span
        role="status"
        className="flex gap-2 text-ink-3 transition-[opacity,translate] duration-200 motion-safe:starting:translate-y-1 motion-safe:starting:opacity-0"
      >
        Resolved
        <TextButton data-resolve-undo onClick={() => void onUndo().then((isBack) => setBurns(!isBack))}>
          Undo
        </TextButton>
      </span>
    );
  }
  return (
    <>
      {!isResolved && (
        <TextButton data-resolve onClick={() => void onResolve().then(setBurns)}>
          Resolve
        </TextButton>
      )}
      {onReopen && <TextButton onClick={onReopen}>Reopen</TextButton>}
    </>
  );
}
