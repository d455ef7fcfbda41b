/*
 * Turns one edit of spoken words into a single English sentence for the agent, its form chosen by
 * the action.
 */
import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import type { WordStretch } from '@vantora/studio-contracts/words/wordStretch.ts';

/** What the agent is to do with spoken words, in one sentence. */
export function wordEditInstruction(
  { action, footage, layer = 'text', replacement }: NonNullable<EditRow['words']>,
  { from, src, take, text, to }: WordStretch,
): string {
  // The take is named here to narrow the stretch; cut and restore repeat it as an argument, so
  // take `b` also ends the sentence with `, passing take "b"`.
  const stretch = `the stretch of ${src} from ${from}s to ${to}s, “${text}”${take ? ` in the clip with take "${take}" only` : ''}`;
  switch (action) {
    case 'cut':
    case 'restore':
      return `Call script.editWords with kind "${action}" on ${stretch}${take ? `, passing take "${take}"` : ''}.`;
    case 'fix':
      return `Change the words of ${stretch} to “${replacement}”.`;
    case 'add':
      return `Add a ${layer} layer pinned to ${stretch}${replacement ? `, title “${replacement}”` : ''}${footage ? `, showing ${footage}` : ''}.`;
  }
}
