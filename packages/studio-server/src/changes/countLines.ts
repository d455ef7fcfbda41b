import type { LineCount } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';

/** The exact count takes as many steps as the product of both numbers of lines. */
const exactSteps = 4_000_000;
const peekLines = 6;
const peekCharacters = 160;

const linesOf = (text: string) => (text === '' ? [] : text.replace(/\r?\n$/, '').split(/\r?\n/));

/** What differs between two texts, without the lines that both begin and end with. */
function trimmed(before: readonly string[], after: readonly string[]) {
  let start = 0;
  while (start < before.length && start < after.length && before[start] === after[start]) start++;
  let end = 0;
  const most = Math.min(before.length, after.length) - start;
  while (end < most && before.at(-1 - end) === after.at(-1 - end)) end++;
  return [before.slice(start, before.length - end), after.slice(start, after.length - end)] as const;
}

function commonLines(before: readonly string[], after: readonly string[]): number {
  let row = new Uint32Array(after.length + 1);
  for (const line of before) {
    const next = new Uint32Array(after.length + 1);
    for (let at = 0; at < after.length; at++)
      next[at + 1] = line === after[at] ? row[at]! + 1 : Math.max(row[at + 1]!, next[at]!);
    row = next;
  }
  return row[after.length]!;
}

/** Lines that both have somewhere, in whatever order. */
function sharedLines(before: readonly string[], after: readonly string[]): number {
  const left = new Map<string, number>();
  for (const line of before) left.set(line, (left.get(line) ?? 0) + 1);
  return after.filter((line) => {
    const count = left.get(line) ?? 0;
    if (count) left.set(line, count - 1);
    return count > 0;
  }).length;
}

export function countLines(before: string, after: string): { added: number; removed: number } {
  const [old, now] = trimmed(linesOf(before), linesOf(after));
  const common = old.length * now.length <= exactSteps ? commonLines(old, now) : sharedLines(old, now);
  return { added: now.length - common, removed: old.length - common };
}

/** Whether the changed lines of a file say something to whoever reads them. */
export const isPeekable = (path: ProjectPath): boolean => /\.(?:html?|css|m?[jt]s|txt|md|vtt|srt)$/i.test(path);

/** The first lines that changed, for whoever wants to see what it was about. */
export function peekAt(before: string, after: string): NonNullable<LineCount['peek']> {
  const [old, now] = trimmed(linesOf(before), linesOf(after));
  const pick = (sign: string, lines: readonly string[], others: readonly string[]) =>
    lines
      .filter((line) => line.trim() && !others.includes(line))
      .slice(0, peekLines / 2)
      .map((line) => ({ sign, text: line.trim().slice(0, peekCharacters) }));
  return [...pick('-', old, now), ...pick('+', now, old)];
}
