/** What changed between two texts, as one stretch: enough to go back to the letter, and much smaller than a copy. */
export interface TextPatch {
  at: number;
  removed: string;
  inserted: string;
}

/** Null for equal texts. */
export function diffText(before: string, after: string): TextPatch | null {
  if (before === after) return null;
  const shorter = Math.min(before.length, after.length);
  let at = 0;
  while (at < shorter && before[at] === after[at]) at += 1;
  let rest = 0;
  while (rest < shorter - at && before.at(-1 - rest) === after.at(-1 - rest)) rest += 1;
  return { at, removed: before.slice(at, before.length - rest), inserted: after.slice(at, after.length - rest) };
}

export const invert = ({ at, removed, inserted }: TextPatch): TextPatch => ({
  at,
  removed: inserted,
  inserted: removed,
});

export function applyPatch(text: string, { at, removed, inserted }: TextPatch): string {
  if (!text.startsWith(removed, at)) throw new Error('The patch belongs to another text.');
  return text.slice(0, at) + inserted + text.slice(at + removed.length);
}
