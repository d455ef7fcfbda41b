import { Button } from '@vantora/kit/controls/Button.tsx';
import { pauseBetween } from '@vantora/core/words/script/cleanupStretches.ts';
import { findRetakes, keptTake } from '@vantora/core/words/script/findRetakes.ts';
import { selectionStretch } from '@vantora/core/words/script/selectionStretch.ts';
import { pressMatches } from '@vantora/kit/keys/pressMatches.ts';
import type { RetakeGroup, ScriptBlock } from '@vantora/studio-contracts/words/script.ts';
import type { SpeakerNames } from '@vantora/studio-contracts/words/speakerNames.ts';
import type { ScriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import { useEffect, useMemo, useRef, useState, type KeyboardEvent, type MouseEvent } from 'react';
import { useFilm, useFilmState } from '../studio/FilmContext.ts';
import { togglePlay } from '../stage/togglePlay.ts';
import { takeClicks } from '../studio/words/takeClicks.ts';
import { followWords, showWord } from './followWords.ts';
import { ScriptTurn } from './ScriptWords.tsx';
import { renameSpeaker, turnsOf } from './scriptText.ts';
import { SelectionBar } from './SelectionBar.tsx';
import { SpeakerName } from './SpeakerName.tsx';
import { useSelection } from './useSelection.ts';

interface ScriptBodyProps {
  blocks: readonly ScriptBlock[];
  speakers: SpeakerNames;
  /** Ranges of words: what was looked for, and which of them is meant now. */
  found: readonly (readonly [number, number])[];
  foundAt: number;
  onFind: () => void;
  onCopy: (text: string) => void;
}

/** An edit that the film does not show yet. */
interface Ahead {
  first: number;
  last: number;
  kind: 'cut' | 'restore' | 'mute';
}

const clipped = (ranges: readonly (readonly [number, number])[], from: number, to: number) =>
  ranges.flatMap(([first, last]) => (last >= from && first <= to ? `${first} ${last}` : [])).join();

/** The film as a text. What is struck here is gone from the film. */
export function ScriptBody({ blocks, speakers, found, foundAt, onFind, onCopy }: ScriptBodyProps) {
  const film = useFilm();
  const refused = useFilmState((state) => state.locks.refused);
  const body = useRef<HTMLDivElement>(null);
  const follower = useRef<ReturnType<typeof followWords> | null>(null);
  const [away, setAway] = useState(false);
  const [fixing, setFixing] = useState(false);
  const words = useMemo(() => blocks.flatMap((block) => block.words), [blocks]);
  const turns = useMemo(() => turnsOf(blocks, speakers), [blocks, speakers]);
  const retakes = useMemo(() => findRetakes(words), [words]);
  const choice = useSelection({
    count: words.length,
    onPress: (at) => film.player.seek(words[at]!.start, { keepPlaying: true }),
  });
  const { selection } = choice;
  const [first, last] = selection
    ? [Math.min(selection.anchor, selection.focus), Math.max(selection.anchor, selection.focus)]
    : [1, 0];
  const chosen = words.slice(first, last + 1);
  const takeOf = (at: number) => blockAt(blocks, at)?.family;
  // The film takes a moment to be cut; the words are struck at once.
  const [ahead, setAhead] = useState<readonly Ahead[]>([]);
  const isAhead = ({ first: from, last: to, kind }: Ahead) =>
    words.slice(from, to + 1).some((word) => (kind === 'mute' ? !word.silenced : word.cut !== (kind === 'cut')));

  useEffect(() => {
    const now = followWords(film, body.current!, words, setAway);
    follower.current = now;
    return now.stop;
  }, [film, words]);

  const hit = found[foundAt]?.[0];
  useEffect(() => {
    if (hit === undefined) return;
    const word = body.current!.querySelector<HTMLElement>(`[data-w="${hit}"]`);
    if (word) showWord(body.current!, word);
  }, [hit]);

  async function change(isMuting: boolean) {
    const planned = selectionStretch(chosen, isMuting);
    if (!planned) return;
    const take = takeOf(first);
    const stretch = { ...planned.stretch, ...(take !== undefined && { take }) };
    choice.clear();
    const mine: Ahead = { first, last, kind: planned.kind };
    setAhead((all) => [...all.filter(isAhead), mine]);
    const { status } = await film.edits.words[planned.kind](stretch);
    if (status !== 'saved') setAhead((all) => all.filter((one) => one !== mine));
  }

  function press(event: KeyboardEvent<HTMLElement>) {
    if ((event.target as Element).closest('input')) return;
    const { nativeEvent } = event;
    if (pressMatches(nativeEvent, 'mod+f')) onFind();
    else if (event.key === 'Escape' && selection) choice.clear();
    else if ((event.key === 'Backspace' || event.key === 'Delete') && selection) void change(false);
    else if (pressMatches(nativeEvent, 'mod+c') && selection) onCopy(chosen.map(({ text }) => text).join(' '));
    else if (pressMatches(nativeEvent, 'f') && selection) setFixing(true);
    else if (event.key === ' ') togglePlay(film.player);
    else if (!choice.moveBy(event)) return;
    event.preventDefault();
    event.stopPropagation();
  }

  const takeOfWord = (word: ScriptWord) => takeOf(words.indexOf(word));
  const pressed = takeClicks<MouseEvent>(
    { words, groups: retakes, edits: film.edits.words, takeOf: takeOfWord },
    ({ target }) => {
      const long = (target as Element).closest<HTMLElement>('[data-long-pause]')?.dataset.longPause;
      const stretch = long && pauseBetween(words[Number(long) - 1]!, words[Number(long)]!);
      if (stretch) void film.edits.words.cut(stretch);
    },
  );

  const coming = ahead.filter(isAhead);
  const clippedAhead = (kind: Ahead['kind'], from: number, to: number) =>
    clipped(
      coming.filter((one) => one.kind === kind).map((one) => [one.first, one.last] as const),
      from,
      to,
    );
  const labelsOf = (src: string) => [
    ...new Set(turns.flatMap(({ words: own, speaker }) => (own[0]!.src === src && speaker ? speaker.label : []))),
  ];
  function rename(src: string, label: string, name: string) {
    const names = renameSpeaker(speakers, { src, label, name }, labelsOf(src));
    if (names) void film.edits.words.setSpeakers(names, `Speaker is ${name.trim()}`, speakers);
  }

  return (
    <div className="relative flex min-h-0 flex-1 flex-col">
      <div
        ref={body}
        tabIndex={0}
        aria-label="The film’s words"
        role="document"
        className="relative min-h-0 flex-1 overflow-y-auto px-3.5 pt-0.5 outline-none select-none"
        {...choice.handlers}
        onClick={(event) => refused === null && pressed(event)}
        onKeyDown={press}
      >
        {turns.map((turn, at) => {
          const [from, to] = [turn.from, turn.from + turn.words.length - 1];
          const { speaker, block } = turn;
          const src = turn.words[0]!.src;
          const group = retakes.findIndex(({ takes }) => turn.words.includes(takes.at(-1)![0]!));
          return (
            <ScriptTurn
              key={`${block.key} ${from}`}
              turn={turn}
              next={turns[at + 1]?.words[0]}
              chosen={clipped([[first, last]], from, to)}
              found={clipped(found, from, to)}
              struck={clippedAhead('cut', from, to)}
              silenced={clippedAhead('mute', from, to)}
              back={clippedAhead('restore', from, to)}
              foundNow={clipped(found.slice(foundAt, foundAt + 1), from, to)}
              head={
                <span className="flex min-w-0 items-baseline gap-2">
                  {speaker ? (
                    <SpeakerName
                      name={speaker.name}
                      others={labelsOf(src)
                        .filter((label) => label !== speaker.label)
                        .map((label) => turns.find((one) => one.speaker?.label === label)!.speaker!.name)}
                      onRename={(name) => rename(src, speaker.label, name)}
                      disabled={refused !== null}
                    />
                  ) : (
                    <span className="truncate">{block.label}</span>
                  )}
                  {group !== -1 && <Takes group={group} of={retakes[group]!} disabled={refused !== null} />}
                </span>
              }
            />
          );
        })}
        {choice.isSettled && chosen.length > 0 && (
          <SelectionBar
            key={`${first} ${last}`}
            body={body}
            first={first}
            last={last}
            chosen={chosen}
            fixing={fixing}
            onFixing={setFixing}
            onChange={(isMuting) => void change(isMuting)}
            onDone={choice.clear}
          />
        )}
      </div>
      {away && (
        <Button
          kind="line"
          size="tool"
          className="absolute bottom-2 left-1/2 -translate-x-1/2 bg-raised shadow-pop"
          onClick={() => follower.current?.back()}
        >
          Back to playhead
        </Button>
      )}
    </div>
  );
}

function blockAt(blocks: readonly ScriptBlock[], at: number): ScriptBlock | undefined {
  let count = 0;
  return blocks.find((block) => (count += block.words.length) > at);
}

interface TakesProps {
  group: number;
  of: RetakeGroup;
  disabled: boolean;
}

/** A line that was said more than once: which of them the film keeps. */
function Takes({ group, of, disabled }: TakesProps) {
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
