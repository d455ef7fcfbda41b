/**
 * Whether an edit does to a newer text what it did to the one that it was made for: it takes the same lines away. The edit
 * ids that the app gives to a page are nobody's work.
 */
export function isSameEdit(made: [before: string, after: string], again: [before: string, after: string]): boolean {
  return again[0] !== again[1] && linesTaken(made).join('\n') === linesTaken(again).join('\n');
}

function linesTaken(texts: [before: string, after: string]): string[] {
  const [before, after] = texts.map((text) => text.replaceAll(/\s+data-vna-id="[^"]*"/g, '').split('\n'));
  const left = new Map<string, number>();
  for (const line of after!) left.set(line, (left.get(line) ?? 0) + 1);
  return before!.filter((line) => {
    const count = left.get(line) ?? 0;
    left.set(line, count - 1);
    return count <= 0;
  });
}
