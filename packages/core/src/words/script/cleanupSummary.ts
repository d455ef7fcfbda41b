/*
 * Walks through the words of all blocks in order, tallies what was removed by its kind and joins
 * the tallies into one line of text. Each word is judged together with the one before it, so runs
 * are recognised only where the words come in the order of their recording.
 */
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import type { ScriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import { durationText } from './scriptSummary.ts';

type Word = Pick<ScriptWord, 'src' | 'index' | 'source' | 'removedBy'>;

const names = { um: 'um', restart: 'false start', filler: 'filler' } as const;

/** What an automatic clean-up took out of the speech ("3 ums, 1 filler cut, 0:42 of setup talk"); empty where nothing. */
export function cleanupSummary(blocks: readonly { words: readonly Word[] }[]): string {
  const counts = { um: 0, restart: 0, filler: 0, muted: 0 };
  // Inside a run it grows from word end to word end: words at 2–2.8 and 3–3.8 give 0.8 + 1 = 1.8.
  let setup: Seconds = 0;
  let before: Word | undefined;
  for (const word of blocks.flatMap(({ words }) => words)) {
    const { removedBy, src, index, source } = word;
    // Another recording or a gap in the index ends a run; a new block does not.
    const goesOn = before?.removedBy === removedBy && before?.src === src && before.index === index - 1;
    // The pauses between words that went together went with them.
    if (removedBy === 'production')
      setup += source.end - (goesOn ? before!.source.end : index === 0 ? 0 : source.start);
    else if (removedBy === 'um' || removedBy === 'muted' || (removedBy && !goesOn)) counts[removedBy] += 1;
    before = word;
  }
  const cut = (['um', 'restart', 'filler'] as const).flatMap((kind) =>
    counts[kind] > 0 ? `${counts[kind]} ${names[kind]}${counts[kind] === 1 ? '' : 's'}` : [],
  );
  return [
    cut.length > 0 && `${cut.join(', ')} cut`,
    counts.muted > 0 && `${counts.muted} muted`,
    setup > 0 && `${durationText(setup)} of setup talk`,
  ]
    .filter(Boolean)
    .join(', ');
}
