const isBetweenWords = (letter: string | undefined) => letter === undefined || /[\s,_.-]/.test(letter);

/** At most so many characters, of which the middle ones go. */
function withoutMiddle(text: string, most: number): string {
  if (text.length <= most) return text;
  const last = Math.floor((most - 1) / 2);
  return `${text.slice(0, most - 1 - last)}…${text.slice(text.length - last)}`;
}

interface SplitOptions {
  /** Names that differ earlier need no help. */
  minShared?: number;
  maxTail?: number;
}

/**
 * Two names that begin alike: `tail` holds the word in which this one differs from the other, and stays when `head` is cut.
 * Null where the names can be told apart by their beginnings, or not at all.
 */
export function splitSharedName(
  name: string,
  neighbour: string,
  { maxTail = 16, minShared = 12 }: SplitOptions = {},
): { head: string; tail: string } | null {
  let differs = 0;
  while (differs < name.length && name[differs] === neighbour[differs]) differs += 1;
  if (differs < minShared || differs === name.length) return null;
  let from = differs;
  while (!isBetweenWords(name[from - 1])) from -= 1;
  const head = name.slice(0, from);
  const rest = name.slice(from);
  if (rest.length <= maxTail || differs - from < Math.ceil((maxTail - 1) / 2))
    return { head, tail: withoutMiddle(rest, maxTail) };
  let end = differs;
  while (!isBetweenWords(name[end])) end += 1;
  const kept = Math.min(end - from, maxTail - 1);
  if (kept <= differs - from) {
    const cut = differs + 2 - maxTail;
    return { head: name.slice(0, cut), tail: `${name.slice(cut, differs + 1)}…` };
  }
  return { head, tail: `${name.slice(from, from + kept)}…${name.slice(name.length - (maxTail - 1 - kept))}` };
}

/** For each name the one that is most like it: in the order of the alphabet those stand side by side. */
export function likestNames(names: readonly string[]): Map<string, string> {
  const sorted = [...new Set(names)].toSorted();
  const shared = (one: string, other = '') => {
    let length = 0;
    while (length < one.length && one[length] === other[length]) length += 1;
    return length;
  };
  return new Map(
    sorted.map((name, at) => {
      const [before, after] = [sorted[at - 1], sorted[at + 1]];
      return [name, (shared(name, before) > shared(name, after) ? before : after) ?? before ?? ''];
    }),
  );
}
