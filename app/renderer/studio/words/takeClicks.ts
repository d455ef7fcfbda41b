import { pauseBetween } from '@vantora/core/words/script/cleanupStretches.ts';
import { switchTake } from '@vantora/core/words/script/findRetakes.ts';
import type { EditCallbacks } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { RetakeGroup } from '@vantora/studio-contracts/words/script.ts';
import type { ScriptWord } from '@vantora/studio-contracts/words/transcript.ts';

interface TakeClickParts {
  /** In the Script's order. */
  words: readonly ScriptWord[];
  groups: readonly RetakeGroup[];
  edits: Pick<EditCallbacks['words'], 'editAll' | 'restore'>;
  /** The clip family in which a word is placed. */
  takeOf: (word: ScriptWord) => string | undefined;
}

/**
 * A press on a take (`data-take`, "GROUP:TAKE") keeps that one, a press on a shortened pause (`data-pause`, the place of
 * the word behind it) puts the pause back. Every other press is the text's own.
 */
export function takeClicks<Press extends { target: EventTarget | null }>(
  { words, groups, edits, takeOf }: TakeClickParts,
  pass: (press: Press) => void,
): (press: Press) => void {
  return (press) => {
    const pressed =
      press.target instanceof Element ? press.target.closest<HTMLElement>('[data-take], [data-pause]') : null;
    const { take, pause } = pressed?.dataset ?? {};
    if (take !== undefined) {
      const [group = -1, number = -1] = take.split(':').map(Number);
      const change = groups[group] && switchTake(groups[group], number, takeOf);
      if (change) void edits.editAll(change.edits, change.label);
    } else if (pause !== undefined) {
      const [before, word] = [words[Number(pause) - 1], words[Number(pause)]];
      const stretch = before && word && pauseBetween(before, word, 0);
      const own = word && takeOf(word);
      if (stretch) void edits.restore({ ...stretch, ...(own !== undefined && { take: own }) });
    } else pass(press);
  };
}
