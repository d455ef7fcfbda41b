/*
 * Draws one turn of the script as a paragraph of words, with the pauses between them as buttons.
 * Ranges of positions come in as text, are tested for each word, and reach Word as plain flags
 * that end up as data attributes for the styles. Edits on their way are laid over what the word
 * itself says, so the text shows them before the words change. Positions count through the whole
 * script, from the turn's own start.
 */
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type { ScriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import { isFiller } from '@vantora/studio-contracts/words/fillers.ts';
import { memo, type ReactNode } from 'react';
import { isShortened, pauseAfter, type Turn } from './scriptText.ts';

/**
 * The ranges are strings because memo compares props by identity: equal strings count as
 * unchanged, where equal arrays would draw the turn again.
 */
interface ScriptTurnProps {
  turn: Turn;
  /** The first word of the turn after it. */
  next: ScriptWord | undefined;
  /** The chosen words, and those that were found, as far as they lie in this turn: "3 7". */
  chosen: string;
  found: string;
  /**
   * Wins over found: a word in both gets 'on', one in found alone gets an empty mark, and others
   * get none.
   */
  foundNow: string;
  /** Edits that are on their way. */
  struck: string;
  silenced: string;
  /**
   * Lifts the cut or silenced mark that a word still carries. A position that is also in struck or
   * silenced is drawn as such all the same.
   */
  back: string;
  /** The name of who speaks, with what can be done about it. */
  head: ReactNode;
}

/**
 * Empty text becomes 1 to 0, a range that no position can lie in.
 */
const range = (text: string) => (text === '' ? [1, 0] : text.split(' ').map(Number)) as [number, number];
/**
 * Both ends belong to a range: "3 7,9 9" holds 3, 7 and 9, but not 8.
 */
const isWithin = (ranges: string, at: number) =>
  ranges.split(',').some((one) => {
    const [from, to] = range(one);
    return at >= from && at <= to;
  });

/**
 * Being cut is asked first, so a word that is both cut and silenced is described as cut, and a
 * filler is named only when it is neither.
 */
function titleOf(word: ScriptWord): string | undefined {
  const { text } = word;
  if (word.cut) return `Cut “${text}”: left out of the film. Select it and press ⌫ to put it back.`;
  if (word.silenced)
    return `Silenced “${text}”: still in the film, without sound. Select it and press ⌫ to put it back.`;
  return isFiller(text) ? 'A filler word. Select it and press ⌫ to cut it.' : undefined;
}

/** What one person says, with what was cut struck through in its place. Far from the view the browser draws none of it. */
export const ScriptTurn = memo(function ScriptTurn({
  turn,
  next,
  chosen,
  found,
  foundNow,
  head,
  ...ahead
}: ScriptTurnProps) {
  // The place of a word is from plus its index here: in a turn that starts at 40, the third word
  // is 42. A turn needs at least one word, since its time is read from the first.
  const { words, from } = turn;
  return (
    <section
      data-script-turn={from}
      data-gone={words.every(({ cut }) => cut) ? '' : undefined}
      className="pb-3.5 [contain-intrinsic-size:auto_72px] [content-visibility:auto]"
    >
      <div className="flex items-baseline text-tool text-ink-2">
        {head}
        <span className="figures ml-auto pl-2 text-ink-3">{filmTime(words[0]!.start, 0)}</span>
      </div>
      <p className="m-0 text-[15px]/[23px]">
        {words.map((word, at) => (
          <Word
            key={`${word.src} ${word.index} ${at}`}
            word={word}
            at={from + at}
            next={words[at + 1] ?? next}
            cut={isWithin(ahead.struck, from + at) || (word.cut && !isWithin(ahead.back, from + at))}
            silenced={isWithin(ahead.silenced, from + at) || (word.silenced && !isWithin(ahead.back, from + at))}
            chosen={isWithin(chosen, from + at)}
            found={isWithin(foundNow, from + at) ? 'on' : isWithin(found, from + at) ? '' : undefined}
          />
        ))}
      </p>
    </section>
  );
});

interface WordProps {
  word: ScriptWord;
  at: number;
  next: ScriptWord | undefined;
  cut: boolean;
  silenced: boolean;
  chosen: boolean;
  /**
   * Undefined leaves the attribute off, while an empty string still sets it, which is enough for
   * the style of a match.
   */
  found: string | undefined;
}

const Word = memo(function Word({ word, at, next, cut, silenced, chosen, found }: WordProps) {
  // The last word of a turn is measured against the first of the following one, so a pause between
  // turns shows too. Its button carries at + 1, the position of the word after the pause. One
  // shortened from 2.4 to 0.5 s reads "2.4 → 0.5 s"; an untouched one shows its length alone.
  const pause = pauseAfter(word, next);
  return (
    <>
      <span
        data-w={at}
        data-cut={cut ? '' : undefined}
        data-silenced={silenced ? '' : undefined}
        data-filler={isFiller(word.text) ? '' : undefined}
        data-sel={chosen ? '' : undefined}
        data-find={found}
        title={titleOf(word)}
        className="script-word py-px data-cut:text-ink-3 data-cut:line-through data-cut:decoration-failed data-lit:bg-accent-soft data-lit:text-accent-ink data-silenced:text-ink-3 data-silenced:underline data-silenced:decoration-dotted data-find:bg-sunk data-[find=on]:bg-press data-sel:bg-accent/45"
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
