import { useEffect, useRef } from 'react';

/** Passages of a text stay marked as long as the draft holds their tokens. Answers how one is noted. */
export function useQuoted(draft: string): (token: string, passage: Range) => void {
  const passages = useRef(new Map<string, Range>());
  useEffect(() => {
    const held = [...passages.current].filter(([token]) => draft.includes(token));
    if (held.length === 0) return undefined;
    CSS.highlights.set('quoted', new Highlight(...held.map(([, passage]) => passage)));
    return () => void CSS.highlights.delete('quoted');
  }, [draft]);
  return (token, passage) => void passages.current.set(token, passage);
}
