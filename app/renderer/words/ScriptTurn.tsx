import { keptTake } from '@vantora/core/words/script/findRetakes.ts';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type { RetakeGroup } from '@vantora/studio-contracts/words/script.ts';
import type { ScriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import { memo, useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { Turn } from './scriptText.ts';
import { NameHint } from './NameHint.tsx';
import { SpeakerName } from './SpeakerName.tsx';
import { Word } from './Word.tsx';

export interface ScriptTurnProps {
  turn: Turn;
  /** Its clip is named above it. */
  isMarked: boolean;
  /** That name stands right above, with the time. */
  isFirst: boolean;
  /** The first word of the paragraph after it. */
  next: ScriptWord | undefined;
  /** Ranges of words, as far as they lie in this paragraph: "3 7,9 9". The chosen ones, and those that were found. */
  chosen: string;
  found: string;
  foundNow: string;
  /** Edits that are on their way. */
  struck: string;
  silenced: string;
  back: string;
  /** What an agent would cut. */
  suggested: string;
  /** A line that was said again here; its number among all such. */
  retake: RetakeGroup | undefined;
  retakeNumber: number;
  /** The other people of the recording, a name on each line. */
  others: string;
  fixed: boolean;
  onRename: (turn: Turn, name: string) => void;
  /** The name that an agent has heard is not theirs. */
  onDismiss: (turn: Turn) => void;
  /** Tells how this paragraph is drawn, for whoever must see a word of it. Answers the end of that. */
  onPlace: (from: number, draw: () => void) => () => void;
}

type Ranges = readonly (readonly number[])[];
const read = (text: string): Ranges => (text ? text.split(',').map((one) => one.split(' ').map(Number)) : []);
const isIn = (ranges: Ranges, at: number) => ranges.some(([from, to]) => at >= from! && at <= to!);

/** Pixels of a line, and letters on it: what a paragraph takes before it has been drawn. */
const [LINE, LETTERS] = [23, 40];

/** A paragraph, with what was cut struck through in its place. It is drawn once it comes near the view. */
export const ScriptTurn = memo(function ScriptTurn(props: ScriptTurnProps) {
  const { turn, isFirst, isMarked, retake, retakeNumber, others, fixed, onRename, onDismiss, onPlace } = props;
  const { words, from, opens, speaker, block } = turn;
  const section = useRef<HTMLElement>(null);
  const [drawn, setDrawn] = useState(from < 300);

  useLayoutEffect(() => onPlace(from, () => setDrawn(true)), [from, onPlace]);
  useEffect(() => {
    if (drawn) return;
    const view = section.current!.closest('[role=document]');
    const observer = new IntersectionObserver(([entry]) => entry!.isIntersecting && setDrawn(true), {
      root: view,
      rootMargin: '100%',
    });
    observer.observe(section.current!);
    return () => observer.disconnect();
  }, [drawn]);

  if (!drawn) {
    const letters = words.reduce((sum, { text }) => sum + text.length + 1, 0);
    return (
      <section ref={section} data-script-turn={from} style={{ height: 34 + Math.ceil(letters / LETTERS) * LINE }} />
    );
  }
  return (
    <section
      ref={section}
      data-script-turn={from}
      data-gone={words.every(({ cut }) => cut) ? '' : undefined}
      className="pb-3.5"
    >
      {(speaker || retake || !isFirst) && (
        <div className="flex items-baseline text-tool text-ink-2">
          <span className="flex min-w-0 items-baseline gap-2">
            {opens &&
              (speaker ? (
                <SpeakerName
                  name={speaker.name}
                  others={others ? others.split('\n') : []}
                  onRename={(name) => onRename(turn, name)}
                  disabled={fixed}
                />
              ) : (
                !isMarked && <span className="truncate">{block.label}</span>
              ))}
            {retake && <Takes group={retakeNumber} of={retake} disabled={fixed} />}
          </span>
          <span className="figures ml-auto pl-2 text-ink-3">{filmTime(words[0]!.start, 0)}</span>
        </div>
      )}
      {turn.hint && !fixed && (
        <NameHint hint={turn.hint} onYes={() => onRename(turn, turn.hint!.name)} onNo={() => onDismiss(turn)} />
      )}
      <Words {...props} />
    </section>
  );
});

function Words({ turn: { words, from }, next, ...props }: ScriptTurnProps) {
  const [chosen, found, foundNow] = [props.chosen, props.found, props.foundNow].map(read) as [Ranges, Ranges, Ranges];
  const [struck, silenced, back] = [props.struck, props.silenced, props.back].map(read) as [Ranges, Ranges, Ranges];
  const suggested = read(props.suggested);
  return (
    <p className="m-0 text-[15px]/[23px]">
      {words.map((word, place) => {
        const at = from + place;
        return (
          <Word
            key={at}
            word={word}
            at={at}
            next={words[place + 1] ?? next}
            cut={isIn(struck, at) || (word.cut && !isIn(back, at))}
            silenced={isIn(silenced, at) || (word.silenced && !isIn(back, at))}
            chosen={isIn(chosen, at)}
            suggested={isIn(suggested, at)}
            found={isIn(foundNow, at) ? 'on' : isIn(found, at) ? '' : undefined}
          />
        );
      })}
    </p>
  );
}

/** A line that was said more than once: which of them the film keeps. */
function Takes({ group, of, disabled }: { group: number; of: RetakeGroup; disabled: boolean }) {
  const [count, kept] = [of.takes.length, keptTake(of)];
  return (
    <span
      role="group"
      aria-label={`Said ${count} times${kept === undefined ? '' : `, keeping take ${kept + 1}`}`}
      className="flex flex-none gap-0.5 text-micro"
    >
      <span className="sr-only">Take</span>
      {of.takes.map((_, at) => (
        <button
          key={at}
          type="button"
          data-take={`${group}:${at}`}
          aria-pressed={at === kept}
          disabled={disabled}
          aria-label={`Take ${at + 1} of ${count}`}
          title={at === kept ? `Take ${at + 1} of ${count} plays` : `Keep take ${at + 1} of ${count} instead`}
          className="figures size-4 rounded-[4px] bg-sunk text-ink-2 hover:text-ink aria-pressed:bg-solid aria-pressed:text-on-solid"
        >
          {at + 1}
        </button>
      ))}
    </span>
  );
}
