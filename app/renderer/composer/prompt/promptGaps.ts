/** Lines as they are shown, or in their place how much emptiness stood there. */
export type PromptPiece = { text: string } | { blankLines: number; spaces: number };

const MANY_LINES = 2;
const MANY_SPACES = 8;

/** Words can be hidden far below or beside what a person sees of a pasted text: such gaps are named, not drawn. */
export function promptGaps(text: string): PromptPiece[] {
  const pieces: PromptPiece[] = [];
  let shown: string[] = [];
  let gap = { blankLines: 0, spaces: 0 };
  const endText = () => {
    if (shown.length > 0) pieces.push({ text: shown.join('\n') });
    shown = [];
  };
  const endGap = () => {
    if (gap.blankLines >= MANY_LINES || gap.spaces >= MANY_SPACES) {
      endText();
      pieces.push(gap);
    } else if (gap.blankLines > 0) shown.push('');
    gap = { blankLines: 0, spaces: 0 };
  };
  for (const line of text.split('\n')) {
    if (line.trim() === '') {
      gap = { blankLines: gap.blankLines + 1, spaces: gap.spaces + line.length };
      continue;
    }
    const indent = line.search(/[^ ]/);
    if (indent >= MANY_SPACES) gap.spaces += indent;
    endGap();
    shown.push(indent >= MANY_SPACES ? line.slice(indent) : line);
  }
  endGap();
  endText();
  return pieces;
}

export function gapWords({ blankLines, spaces }: { blankLines: number; spaces: number }): string {
  const lines = blankLines > 0 && `${blankLines} blank ${blankLines === 1 ? 'line' : 'lines'}`;
  return [lines, spaces > 0 && `${spaces} spaces`].filter(Boolean).join(' and ');
}
