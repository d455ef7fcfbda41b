import { useEffect, useRef, useState } from 'react';

interface Draft {
  text: string;
  /** What the field showed when the typing began. */
  from: string;
  commit: (text: string) => void;
}

/**
 * Text that is typed first and committed whole. It goes to the commit function of the moment the typing began: leaving a
 * field is often the very click that selects another element, and the words belong to the first. A field that goes away
 * with a draft commits it too.
 */
export function useDraft(value: string, onCommit: (text: string) => void) {
  const [shown, setShown] = useState<string>();
  const pending = useRef<Draft>(undefined);

  function take(): Draft | undefined {
    const draft = pending.current;
    pending.current = undefined;
    return draft;
  }
  function commit(draft: Draft | undefined) {
    if (draft && draft.text !== draft.from) draft.commit(draft.text);
  }

  useEffect(() => () => commit(take()), []);

  return {
    text: shown ?? value,
    typing: shown !== undefined,
    type(text: string) {
      pending.current = { text, from: pending.current?.from ?? value, commit: pending.current?.commit ?? onCommit };
      setShown(text);
    },
    settle() {
      setShown(undefined);
      commit(take());
    },
    drop() {
      setShown(undefined);
      take();
    },
  };
}
