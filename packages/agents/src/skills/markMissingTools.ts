/** The app's tools, by the names that one engine calls them. */
export interface ToolNames {
  /** What this run can use, or may: its texts then leave it to the agent's own list. */
  offered: readonly string[];
  /** Every tool that a text may mention. */
  known: readonly string[];
}

const mark = ' (not available in this run)';
const marked = String.raw`(?: \(not available in this run\))?`;

/** Not as a part of a longer name or of a path. */
const alone = (names: string[]) => String.raw`(?<![\w./-])(${names.join('|')})(?![\w-]|\.\w)`;
const longestFirst = (names: Iterable<string>) => [...names].toSorted((a, b) => b.length - a.length);

/**
 * Texts name the app's tools with dots, as in `preview.frame`. Gives them the names that the engine knows, and says at
 * each one that the run lacks that it does, so that the agent does not look for it. Words of the `vantora` command are
 * no tools, whatever they are called.
 */
export function markMissingTools(text: string, { known, offered }: ToolNames): string {
  if (known.length === 0) return text;
  const written = new Map(known.map((name) => [name.replaceAll('_', '.'), name]));
  const names = longestFirst(written.keys()).map((name) => name.replaceAll('.', '[._]'));
  const mention = new RegExp(`${alone(names)}(\`?)${marked}`, 'g');
  const markWords = (words: string) =>
    words.replace(mention, (found, name: string, quote: string, at: number) => {
      // A name that is a plain word counts only where it is spoken of as a tool.
      const isCalled =
        /\b(?:call|invoke|use|run) (?:the )?`$/i.test(words.slice(0, at)) ||
        /^ tool\b/.test(words.slice(at + found.length));
      if (!/[._]/.test(name) && !(quote && isCalled)) return found;
      const called = written.get(name.replaceAll('_', '.'))!;
      return called + quote + (offered.includes(called) ? '' : mark);
    });
  let inCommands = false;
  const lines = text.split('\n').map((line) => {
    inCommands = line.startsWith('|') && (inCommands || /\|\s*(?:sub)?commands?\s*(?:\||$)/i.test(line));
    if (inCommands || /^\s*(?:\$ )?(?:npx )?vantora\s/.test(line)) return line;
    const pieces = line.split(/(`(?:npx )?vantora(?: [^`]*)?`)/);
    return pieces.map((piece, place) => (place % 2 ? piece : markWords(piece))).join('');
  });
  return lines.join('\n');
}

/** For a launcher that offers the tools under names of its own. */
export function withHostNames(text: string, hostNames: Record<string, string>): string {
  const names = longestFirst(Object.keys(hostNames)).map((name) => name.replaceAll(/\W/g, String.raw`\$&`));
  return names.length ? text.replace(new RegExp(alone(names), 'g'), (name) => hostNames[name]!) : text;
}
