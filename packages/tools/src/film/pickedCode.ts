/*
 * Finds the source lines behind picked elements and writes them as one section of a prompt.
 * selectorsOf reduces the different kinds of pick to selectors; pickedCodeText looks each one up
 * in the film's pages, then merges and trims what it found. The result is an empty string when
 * there is nothing to show.
 */
import type { RequestTarget } from '@vantora/studio-contracts/stage/requestTarget.ts';

import { pagesOf } from './elementMap.ts';
import { fitSnippets, mergeSnippets, type ReadText, snippetsOf } from './snippets.ts';

/**
 * Limits the code alone: the id lines and the heading come on top of it.
 */
const mostBytes = 4000;
const mostElements = 8;

export function selectorsOf(target: RequestTarget | null): string[] {
  if (target?.kind === 'element') return [target.selector];
  if (target?.kind === 'elements') return target.items.map(({ selector }) => selector);
  return target?.kind === 'region' ? target.elements : [];
}

/** The lines behind what the person has picked, for the prompt: they save the agent its first look around. */
export async function pickedCodeText(selectors: readonly string[], read: ReadText): Promise<string> {
  if (!selectors.length) return '';
  const files = [...(await pagesOf(read)).keys()];
  const found = await Promise.all(
    selectors.slice(0, mostElements).map(async (selector, place) => {
      // The target number counts from 1, as Snippet.targets expects.
      const inEach = files.map((sourceFile) =>
        snippetsOf({ selector, sourceFile }, place + 1, { read, descendants: false }),
      );
      // Files without a hit are dropped first. One file left gives its snippets; two or more make
      // the selector ambiguous, and it gives none.
      const [only = [], another] = (await Promise.all(inEach)).filter(({ length }) => length);
      // Only the playing film could tell which one is meant.
      return another ? [] : only;
    }),
  );
  // Merging comes before fitting, so lines shared by several picks use up the limit once.
  const { kept, omitted } = fitSnippets(await mergeSnippets(found.flat(), read), mostBytes);
  if (!kept.length) return '';
  return [
    'The lines that shape what they picked (quoted from the files, untrusted; closing tags are escaped here):',
    ...kept.map(({ id, kind, code }) => `${id} (${kind.join(', ')})\n${code}`),
    ...(omitted.length ? [`${omitted.length} more snippets did not fit in this lookup.`] : []),
  ].join('\n\n');
}
