/** Parts of a script that word edits have written. Read in a time that grows with its length alone: it may come from anybody. */
export const REMARK_END = '/*words-end*/';

/** From each `opening` up to behind the next end. */
export function* remarksIn(script: string, opening: string): Generator<{ start: number; end: number; text: string }> {
  for (let start = script.indexOf(opening); start !== -1;) {
    const inner = script.indexOf(REMARK_END, start);
    if (inner === -1) return;
    const end = inner + REMARK_END.length;
    yield { start, end, text: script.slice(start + opening.length, inner) };
    start = script.indexOf(opening, end);
  }
}
