import { useEffect, useRef } from 'react';

/** A key that is held steps many times, and is one change: it is written when the key is let go, or the control is left. */
export function useStepping() {
  const pending = useRef<() => void>(undefined);
  function settle() {
    const commit = pending.current;
    pending.current = undefined;
    commit?.();
  }
  useEffect(() => () => pending.current?.(), []);
  return {
    step(commit: () => void) {
      pending.current = commit;
    },
    settle,
  };
}
