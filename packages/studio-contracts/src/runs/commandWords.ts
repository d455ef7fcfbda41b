const separators = /\n|&&|\|\||;|\|/;
/** With their quotes, which may begin within a word. */
const wordsOf = (part: string) => part.match(/(?:"[^"]*"|'[^']*'|\S)+/g) ?? [];

/** The programs that a shell line runs, each with its arguments: "cd a && X=1 /bin/ls -l | sort" → cd, ls, sort. */
export function commandWords(line: string): string[][] {
  return line
    .replace(/<<-?\s*(['"]?)\w+\1[\s\S]*$/, '')
    .split(separators)
    .flatMap((part) => {
      const words = wordsOf(part.replace(/(?:^|\s)#.*$/, '')).map((word) => word.replaceAll(/^["']|["']$/g, ''));
      const first = words.findIndex((word) => !/^\w+=/.test(word));
      return first < 0 ? [] : [[words[first]!.split('/').at(-1)!, ...words.slice(first + 1)]];
    });
}

/** None of them can write or start another program, whatever its options. */
const readers = new Set(['cat', 'cd', 'echo', 'grep', 'head', 'ls', 'nl', 'pwd', 'stat', 'tail', 'wc']);
/** The shell would put something else in their place, or run it beside the line. */
const unseen = /[$`<(){}~]|(?<!&)&(?!&)/;

/** Whether a line does nothing but read: in the folder that it runs in, and in those that are `allowed`. */
export function readsOnly(line: string, allowed: readonly string[]): boolean {
  const command = line.replaceAll(/\d?>>?\s*\/dev\/null(?!\S*[\w/.])|\s\d>&\d/g, ' ');
  const bare = (text: string) => text.replaceAll(/["'\\]/g, '');
  if (unseen.test(bare(command))) return false;
  const isAllowed = (path: string) =>
    !/(?:^|\/)\.[.*?[]/.test(path) &&
    (!/^(?:\/|[a-z]:)/i.test(path) || allowed.some((folder) => path === folder || path.startsWith(`${folder}/`)));
  const pathOf = (word: string) =>
    word.startsWith('--') ? word.replace(/^[^=]*=?/, '') : word.replace(/^-[a-z]+/i, '');
  const parts = command.split(separators).filter((part) => part.trim());
  return (
    parts.length > 0 &&
    parts.every((part) => {
      const [program = '', ...args] = wordsOf(part).map(bare);
      const isPlainMove = program !== 'cd' || (args.length === 1 && !args[0]!.startsWith('-'));
      return readers.has(program) && isPlainMove && !part.includes('>') && args.map(pathOf).every(isAllowed);
    })
  );
}
