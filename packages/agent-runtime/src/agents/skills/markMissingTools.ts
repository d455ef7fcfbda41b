/** The app's tools, as texts for agents name them. */
export interface ToolNames {
  /** What this run can use. */
  offered: readonly string[];
  /** Every name that a text may mention. */
  known: readonly string[];
}

const mark = ' (not available in this run)';

/** Says at each tool that a run lacks that it does, so that its agent does not look for it. Marks nothing twice. */
export function markMissingTools(text: string, { known, offered }: ToolNames): string {
  const missing = known.filter((name) => !offered.includes(name)).toSorted((a, b) => b.length - a.length);
  if (missing.length === 0) return text;
  const names = missing.map((name) => name.replaceAll('.', String.raw`\.`)).join('|');
  const mention = new RegExp(
    String.raw`(?:\`(?:${names})\`|(?<![\w.\`-])(?:${names})(?![\w\`-]|\.\w))(?! \(not available)`,
    'g',
  );
  return text.replace(mention, (name) => name + mark);
}
