/** The app's tools, by the names that one engine calls them. */
export interface ToolNames {
  /** What this run can use. */
  offered: readonly string[];
  /** Every tool that a text may mention. */
  known: readonly string[];
}

const mark = ' (not available in this run)';

/**
 * Texts name the app's tools with dots, as in `preview.frame`. Gives them the names that the engine knows, and says at
 * each one that the run lacks that it does, so that the agent does not look for it.
 */
export function markMissingTools(text: string, { known, offered }: ToolNames): string {
  if (known.length === 0) return text;
  const written = new Map(known.map((name) => [name.replaceAll('_', '.'), name]));
  const names = [...written.keys()].toSorted((a, b) => b.length - a.length).map((name) => name.replaceAll('.', '[._]'));
  const mention = new RegExp(
    String.raw`(?<![\w./-])(${names.join('|')})(?![\w-]|\.\w)(\`?)(?: \(not available in this run\))?`,
    'g',
  );
  return text.replace(mention, (_found, name: string, quote: string) => {
    const called = written.get(name.replaceAll('_', '.'))!;
    return called + quote + (offered.includes(called) ? '' : mark);
  });
}
