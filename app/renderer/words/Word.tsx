/*
 * Draws one word of the script and, where a pause follows, a button with its length. It handles no
 * clicks itself: data attributes carry the index and the state, for the styles and for code that
 * looks words up in the page. An unset state is undefined, because an attribute with an empty
 * string would still count as present.
 */
import { isFiller } from '@vantora/studio-contracts/words/fillers.ts';
import type { ScriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import { memo } from 'react';
import { isShortened, pauseAfter } from './scriptText.ts';

/**
 * A word that is both cut and silenced reads as cut, and the filler hint comes only when it is
 * neither.
 */
function titleOf(word: ScriptWord): string | undefined {
  const { text } = word;
  if (word.cut) return `Cut “${text}”: left out of the film. Select it and press ⌫ to put it back.`;
  if (word.silenced)
    return `Silenced “${text}”: still in the film, without sound. Select it and press ⌫ to put it back.`;
  return isFiller(text) ? 'A filler word. Select it and press ⌫ to cut it.' : undefined;
}

interface WordProps {
  word: ScriptWord;
  at: number;
  next: ScriptWord | undefined;
  cut: boolean;
  silenced: boolean;
  chosen: boolean;
  /** An agent would cut it. */
  suggested: boolean;
  /**
   * The value 'on' gets a stronger background than any other match.
   */
  found: string | undefined;
}

/**
 * `memo` skips words whose props are the same by identity, so `word` and `next` should keep their
 * objects. `data-lit` is missing here because `followWords` sets it on the element directly,
 * without a render.
 */
export const Word = memo(function Word({ word, at, next, cut, silenced, chosen, suggested, found }: WordProps) {
  // The button carries the index of the word after the pause: behind word 4 it holds 5.
  const pause = pauseAfter(word, next);
  return (
    <>
      <span
        data-w={at}
        data-cut={cut ? '' : undefined}
        data-silenced={silenced ? '' : undefined}
        data-removed={word.removedBy}
        data-filler={isFiller(word.text) ? '' : undefined}
        data-suggested={suggested ? '' : undefined}
        data-sel={chosen ? '' : undefined}
        data-find={found}
        title={titleOf(word)}
        className="script-word py-px data-cut:text-ink-3 data-cut:line-through data-cut:decoration-failed data-lit:bg-accent-soft data-lit:text-accent-ink data-silenced:text-ink-3 data-silenced:underline data-silenced:decoration-dotted data-suggested:underline data-suggested:decoration-failed data-suggested:decoration-dashed data-suggested:decoration-[1.5px] data-suggested:underline-offset-3 data-find:bg-sunk data-[find=on]:bg-press data-sel:bg-accent/45 data-sel:text-ink"
      >
        {`${word.text} `}
      </span>
      {pause && (
        <>
          <button
            type="button"
            tabIndex={-1}
            {...{ [isShortened(pause) ? 'data-pause' : 'data-long-pause']: at + 1 }}
            aria-label={
              isShortened(pause)
                ? `A ${pause.was.toFixed(1)} s pause, shortened to ${pause.now.toFixed(1)} s. Click to put it back.`
                : `A ${pause.was.toFixed(1)} s pause. Click to shorten it.`
            }
            className="figures rounded-[4px] bg-sunk px-1.5 py-px align-[1px] text-micro text-ink-2 hover:bg-press hover:text-ink data-pause:text-ink-3"
          >
            {isShortened(pause) ? `${pause.was.toFixed(1)} → ${pause.now.toFixed(1)} s` : `${pause.was.toFixed(1)} s`}
          </button>{' '}
        </>
      )}
    </>
  );
});
