import { createContext, use, useId } from 'react';

export const HOW_IT_GOT_THERE = 'how';

/** What the pieces of one card share. Its open lines stay open when the run ends. */
export const RunContext = createContext<{
  engine: string;
  openLines: ReadonlySet<string>;
  toggle: (line: string) => void;
}>({
  engine: '',
  openLines: new Set(),
  toggle() {},
});

/** Opening a step of the way keeps the way itself open. */
export function toggleLine(open: ReadonlySet<string>, line: string): ReadonlySet<string> {
  return new Set(open.has(line) ? [...open].filter((one) => one !== line) : [...open, line, HOW_IT_GOT_THERE]);
}

export function useRunLineOpen(line: string) {
  const { openLines, toggle } = use(RunContext);
  return { open: openLines.has(line), listId: useId(), toggle: () => toggle(line) };
}
