/*
 * Draws the film's words as paragraphs under their clips and turns presses and keys into edits. A
 * word is known by its index in the flat list of all blocks; selection, search hits, suggestions
 * and pending edits are ranges of such indexes, picked out for each paragraph as it is drawn. An
 * edit is marked at once and sent to the film, and its mark goes when the film shows it or a time
 * limit has passed. A word in a folded clip or an undrawn paragraph must be brought in before its
 * element can be found.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { pauseBetween } from '@vantora/core/words/script/cleanupStretches.ts';
import { selectionStretch } from '@vantora/core/words/script/selectionStretch.ts';
import { pressMatches } from '@vantora/kit/keys/pressMatches.ts';
import type { RetakeGroup, ScriptBlock } from '@vantora/studio-contracts/words/script.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { SpeakerHint, SpeakerNames } from '@vantora/studio-contracts/words/speakerNames.ts';
import type { ScriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import {
  useCallback,
  useEffect,
  useEffectEvent,
  useMemo,
  useRef,
  useState,
  type KeyboardEvent,
  type MouseEvent,
} from 'react';
import { flushSync } from 'react-dom';
import { track } from '../frame/reports.ts';
import { useFilm, useFilmState } from '../studio/FilmContext.ts';
import { togglePlay } from '../stage/togglePlay.ts';
import { useScriptSpans } from '../studio/words/scriptSpans.ts';
import { takeClicks } from '../studio/words/takeClicks.ts';
import { ClipMark, NextClip } from './ClipMark.tsx';
import { followWords, showWord } from './followWords.ts';
import { playWords } from './playWords.ts';
import { useStore } from 'zustand';
import { dismissHint, dismissedHintsOf, withHints } from './speakerHints.ts';
import type { Suggestion } from './suggestions/useSuggestions.ts';
import { noteEditByHand } from './tabEdits/tabTrail.ts';
import { ScriptTurn } from './ScriptTurn.tsx';
import { otherSpeakers, renameSpeaker, turnsOf, type ScriptSection, type Turn } from './scriptText.ts';
import { useFocusedClip } from './useFocusedClip.ts';
import { useSectionsInView } from './useSectionsInView.ts';
import { SelectionBar } from './SelectionBar.tsx';
import { useSelection } from './useSelection.ts';

interface ScriptBodyProps {
  blocks: readonly ScriptBlock[];
  speakers: SpeakerNames;
  /** Ranges of words: what was looked for, and which of them is meant now. */
  found: readonly (readonly [number, number])[];
  /**
   * Index into the ranges above, not into the words.
   */
  foundAt: number;
  hints: Record<ProjectPath, Record<string, SpeakerHint>>;
  retakes: readonly RetakeGroup[];
  suggestions: readonly Suggestion[];
  /** The one whose words were pressed. */
  onSuggestion: (id: string) => void;
  onFind: () => void;
  onCopy: (text: string) => void;
  sections: readonly ScriptSection[];
  /** The keys of those whose words are put away. */
  folded: ReadonlySet<string>;
  /**
   * True puts the words of these sections away, false brings them back.
   */
  onFold: (keys: readonly string[], folds: boolean) => void;
}

/** An edit that the film does not show yet. */
interface Ahead {
  /**
   * Both ends belong to the edit.
   */
  first: number;
  last: number;
  kind: 'cut' | 'restore' | 'mute';
}

/** Milliseconds after which the film shows an edit that was saved. */
const LATEST_SIGHT = 2000;

/**
 * Gives the ranges that touch a paragraph as text. They are not trimmed: 3 to 12 in a paragraph
 * from 10 to 20 stays “3 12”. Text compares by value, so unchanged marks give a paragraph an equal
 * prop, which a fresh array would not.
 */
const clipped = (ranges: readonly (readonly [number, number])[], from: number, to: number) =>
  ranges.flatMap(([first, last]) => (last >= from && first <= to ? `${first} ${last}` : [])).join();

/** The film as a text. What is struck here is gone from the film. */
export function ScriptBody({ blocks, speakers, found, foundAt, onFind, onCopy, ...props }: ScriptBodyProps) {
  const { hints, retakes, suggestions, onSuggestion, sections, folded, onFold } = props;
  const film = useFilm();
  const refused = useFilmState((state) => state.locks.refused);
  const body = useRef<HTMLDivElement>(null);
  const follower = useRef<ReturnType<typeof followWords> | null>(null);
  // Told by the follower. While true, the way back to the playhead takes the place of the button
  // for the next clip.
  const [away, setAway] = useState(false);
  const [fixing, setFixing] = useState(false);
  // Has to stay the same array while the blocks do, since the follower is started anew whenever it
  // changes.
  const words = useMemo(() => blocks.flatMap((block) => block.words), [blocks]);
  const dismissed = useStore(dismissedHintsOf(film.path), (state) => state.hints);
  const turns = useMemo(
    () => withHints(turnsOf(blocks, speakers), { speakers, hints, dismissed }),
    [blocks, speakers, hints, dismissed],
  );
  /** By the paragraph in which a line's last take begins. */
  const retakeAt = useMemo(() => {
    // Looked up by identity: the takes must hold the same word objects as the blocks, as a copy
    // would have no place here.
    const places = new Map(words.map((word, at) => [word, at]));
    // The value is the group's index. If the last takes of two groups begin in one paragraph, the
    // later group replaces the earlier.
    return new Map(retakes.map(({ takes }, number) => [turnOf(turns, places.get(takes.at(-1)![0]!)!).from, number]));
  }, [retakes, turns, words]);
  const othersOf = useMemo(() => otherSpeakers(turns), [turns]);

  // How to draw a paragraph, by the index of its first word. Entries are made through the callback
  // below, and the function it returns takes them out again.
  const draws = useRef(new Map<number, () => void>());
  const place = useCallback((from: number, draw: () => void) => {
    draws.current.set(from, draw);
    return () => void draws.current.delete(from);
  }, []);
  /** The element of a word, also where its paragraph has not been drawn yet. */
  const wordAt = useCallback(
    (at: number) => {
      const find = () => body.current?.querySelector<HTMLElement>(`[data-w="${at}"]`) ?? null;
      // React must write to the page before the second search, or the word would still be missing
      // there. This is why the function must not be called while rendering.
      if (!find()) flushSync(() => draws.current.get(turnOf(turns, at).from)?.());
      return find();
    },
    [turns],
  );

  const rename = useCallback(
    (turn: Turn, name: string) => {
      const [{ src }] = turn.words as [ScriptWord];
      // Labels are gathered from the paragraphs of this recording alone; the first word tells
      // which one a paragraph comes from.
      const own = turns.filter(({ words: said }) => said[0]!.src === src);
      const labels = [...new Set(own.flatMap(({ speaker }) => speaker?.label ?? []))];
      const names = renameSpeaker(speakers, { src, label: turn.speaker!.label, name }, labels);
      if (names) void film.edits.words.setSpeakers(names, `Speaker is ${name.trim()}`, speakers);
    },
    [film, speakers, turns],
  );
  const dismiss = useCallback((turn: Turn) => dismissHint(film.path, turn), [film]);
  const choice = useSelection({
    count: words.length,
    onPress(at) {
      // The follower gets the word's time, not its index. After that the first suggestion whose
      // range holds the word, ends included, is reported.
      follower.current!.press(words[at]!.start);
      const suggestion = suggestions.find(({ first, last }) => at >= first && at <= last);
      if (suggestion) onSuggestion(suggestion.id);
    },
  });
  const { selection } = choice;
  // The anchor may lie behind the focus, so 9 and 4 become 4 to 9. No selection is 1 to 0, an
  // empty range: the slice below holds nothing and loops over it do not run.
  const [first, last] = selection
    ? [Math.min(selection.anchor, selection.focus), Math.max(selection.anchor, selection.focus)]
    : [1, 0];
  const chosen = words.slice(first, last + 1);
  // Words that a deletion would bring back cannot be fixed, only those it would cut. As a function
  // it plans the stretch only when the key is pressed.
  const canFix = () => refused === null && selectionStretch(chosen, false)?.kind === 'cut';
  const takeOf = (at: number) => blockAt(blocks, at)?.family;
  // The film takes a moment to be cut; the words are struck at once.
  const [ahead, setAhead] = useState<readonly Ahead[]>([]);
  // An edit is on its way while at least one of its words lacks the result. With words 4 to 6
  // being cut and only 4 and 5 cut so far, it still counts; a restore waits for the opposite.
  const isAhead = ({ first: from, last: to, kind }: Ahead) =>
    words.slice(from, to + 1).some((word) => (kind === 'mute' ? !word.silenced : word.cut !== (kind === 'cut')));

  // The old follower is stopped before a new one starts, so that two never move the view at once.
  useEffect(() => {
    const now = followWords(film, body.current!, { words, wordAt, tellAway: setAway });
    follower.current = now;
    return now.stop;
  }, [film, words, wordAt]);
  useFocusedClip(blocks, (time) => follower.current?.show(time));

  const hit = found[foundAt]?.[0];
  // Reads the present sections and folds without making the effect depend on them. Otherwise
  // folding a clip would scroll back to the hit.
  const showHit = useEffectEvent((at: number) => {
    const section = sections.findLast(({ from }) => from <= at)!;
    // The clip has to be open on the page before the word is looked for, as a folded one draws no
    // paragraphs.
    if (folded.has(section.key)) flushSync(() => onFold([section.key], false));
    const word = wordAt(at);
    if (word) showWord(body.current!, word);
  });
  useEffect(() => {
    if (hit === undefined) return;
    // Put off to the next frame because React cannot flush while it runs effects. A newer hit
    // cancels one still waiting.
    const request = requestAnimationFrame(() => showHit(hit));
    return () => cancelAnimationFrame(request);
  }, [hit]);
  const { goTo, hasNext, top } = useSectionsInView(body, sections.length);

  useEffect(() => {
    // One span per clip, from its first chosen word that is not cut to its last. Words at 1 to 1.4
    // and 1.6 to 2 give 1 to 2; cut words at either end do not widen it.
    const spans = new Map<string, { clip: string; start: number; end: number }>();
    for (let at = first; at <= last; at += 1) {
      const [word, clip] = [words[at]!, blockAt(blocks, at)!.key];
      if (word.cut) continue;
      const known = spans.get(clip);
      spans.set(clip, { clip, start: known?.start ?? word.start, end: word.end });
    }
    // The count includes cut words, unlike the spans. The empty range 1 to 0 gives 0.
    useScriptSpans.setState({ spans: [...spans.values()], words: Math.max(0, last - first + 1) });
    return () => useScriptSpans.setState({ spans: [], words: 0 });
  }, [blocks, words, first, last]);

  async function change(isMuting: boolean) {
    // The chosen words and the flag decide together whether this is a cut, a restore or a mute;
    // without a plan the selection stays as it is.
    const planned = selectionStretch(chosen, isMuting);
    if (!planned) return;
    const take = takeOf(first);
    const stretch = { ...planned.stretch, ...(take !== undefined && { take }) };
    choice.clear();
    const mine: Ahead = { first, last, kind: planned.kind };
    // Marked before the edit is sent, so that the words change at once. Marks the film has caught
    // up with are dropped in the same step.
    setAhead((all) => [...all.filter(isAhead), mine]);
    noteEditByHand(film.path, `${planned.kind} “${stretch.text}”`);
    // The kind is also the name of the method that is called.
    const { status } = await film.edits.words[planned.kind](stretch);
    // One that is undone at once never shows in the film.
    if (status === 'saved') await new Promise((settle) => setTimeout(settle, LATEST_SIGHT));
    // Compared by identity, so a later edit of the same words keeps its own mark. An edit that was
    // not saved gets here without the wait.
    setAhead((all) => all.filter((one) => one !== mine));
  }

  function copy(from: 'key' | 'popover') {
    track(`script_copy:${from}`);
    onCopy(chosen.map(({ text }) => text).join(' '));
  }

  function playOrPause() {
    const said = chosen.filter(({ cut }) => !cut);
    // With only cut words chosen, or while the film plays, this is plain play and pause. Otherwise
    // the greatest end is taken, not that of the last word, so that overlapping words are heard
    // out.
    if (said.length === 0 || film.player.store.getState().playing) togglePlay(film.player);
    else playWords(film.player, { start: said[0]!.start, end: Math.max(...said.map(({ end }) => end)) });
  }

  function press(event: KeyboardEvent<HTMLElement>) {
    // Keys typed into a field inside the text belong to it; a space there would otherwise play the
    // film and Backspace cut the selection.
    if ((event.target as Element).closest('input')) return;
    const { nativeEvent } = event;
    // The first match wins. What none of these take goes to the selection, and a key it does not
    // use either leaves untouched.
    if (pressMatches(nativeEvent, 'mod+f')) onFind();
    else if (event.key === 'Escape' && selection) choice.clear();
    else if ((event.key === 'Backspace' || event.key === 'Delete') && selection) void change(false);
    else if (pressMatches(nativeEvent, 'mod+c') && selection) copy('key');
    else if (pressMatches(nativeEvent, 'f') && canFix()) setFixing(true);
    else if (event.key === ' ') playOrPause();
    else if (pressMatches(nativeEvent, 'alt+ArrowUp')) goTo(top - 1);
    else if (pressMatches(nativeEvent, 'alt+ArrowDown')) goTo(top + 1);
    else if (!choice.moveBy(event)) return;
    // Reached only by a key that was used: Space must not scroll the text as well, nor handlers
    // further up act on it.
    event.preventDefault();
    event.stopPropagation();
  }

  const takeOfWord = (word: ScriptWord) => takeOf(words.indexOf(word));
  const pressed = takeClicks<MouseEvent>(
    { words, groups: retakes, edits: film.edits.words, takeOf: takeOfWord },
    ({ target }) => {
      const long = (target as Element).closest<HTMLElement>('[data-long-pause]')?.dataset.longPause;
      // The attribute holds the index of the word after the pause: 7 means the silence between
      // words 6 and 7. A press elsewhere finds no attribute, and nothing is cut.
      const stretch = long && pauseBetween(words[Number(long) - 1]!, words[Number(long)]!);
      const take = takeOf(Number(long));
      if (stretch) void film.edits.words.cut({ ...stretch, ...(take !== undefined && { take }) });
    },
  );

  // Setting state during rendering makes React draw again at once. It ends there, since the next
  // pass finds nothing more to drop.
  const coming = ahead.filter(isAhead);
  // What the film has shown once may be undone: it is not on its way again.
  if (coming.length < ahead.length) setAhead(coming);
  const suggested = suggestions.map(({ first, last }) => [first, last] as const);
  const clippedAhead = (kind: Ahead['kind'], from: number, to: number) =>
    clipped(
      coming.filter((one) => one.kind === kind).map((one) => [one.first, one.last] as const),
      from,
      to,
    );

  const begins = new Set(sections.map(({ from }) => from));
  function drawTurn(turn: Turn, at: number) {
    // Both ends count: a paragraph from 10 with five words runs to 14.
    const [from, to] = [turn.from, turn.from + turn.words.length - 1];
    // Index -1 finds no group in the list, so the paragraph gets none.
    const retake = retakeAt.get(turn.from) ?? -1;
    return (
      <ScriptTurn
        key={from}
        turn={turn}
        isMarked={sections.length > 1}
        isFirst={sections.length > 1 && begins.has(turn.from)}
        next={turns[at + 1]?.words[0]}
        chosen={clipped([[first, last]], from, to)}
        found={clipped(found, from, to)}
        struck={clippedAhead('cut', from, to)}
        silenced={clippedAhead('mute', from, to)}
        suggested={clipped(suggested, from, to)}
        back={clippedAhead('restore', from, to)}
        foundNow={clipped(found.slice(foundAt, foundAt + 1), from, to)}
        retake={retakes[retake]}
        retakeNumber={retake}
        others={turn.opens ? (othersOf.get(turn) ?? '') : ''}
        fixed={refused !== null}
        onRename={rename}
        onDismiss={dismiss}
        onPlace={place}
      />
    );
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
        {sections.map((section, at) => (
          <div
            key={section.key}
            data-script-section={section.key}
            className="relative data-folded:pb-7"
            data-folded={folded.has(section.key) ? '' : undefined}
          >
            {sections.length > 1 && (
              <ClipMark
                section={section}
                before={sections[at - 1]}
                folded={folded.has(section.key)}
                onFold={() => onFold([section.key], !folded.has(section.key))}
                onBack={() => goTo(at - 1)}
              />
            )}
            {!folded.has(section.key) &&
              turns.map((turn, place) => (isIn(section, sections[at + 1], turn) ? drawTurn(turn, place) : null))}
          </div>
        ))}
        {choice.isSettled && chosen.length > 0 && (
          <SelectionBar
            key={`${first} ${last}`}
            body={body}
            first={first}
            last={last}
            chosen={chosen}
            block={blockAt(blocks, first)!}
            fixing={fixing}
            onFixing={setFixing}
            onChange={(isMuting) => void change(isMuting)}
            onCopy={() => copy('popover')}
            onDone={choice.clear}
          />
        )}
      </div>
      {hasNext && !away && <NextClip section={sections[top + 1]!} onGo={() => goTo(top + 1)} />}
      {away && (
        <Button
          kind="line"
          size="tool"
          className="absolute bottom-2 left-1/2 -translate-x-1/2 bg-raised shadow-pop"
          onClick={() => {
            track('script_followed:back_to_playhead');
            follower.current?.show();
          }}
        >
          Back to playhead
        </Button>
      )}
    </div>
  );
}

/**
 * A paragraph belongs to the clip in which it begins. With sections from 0 and 20, one from 18 to
 * 25 is drawn whole in the first. The last section has no upper end.
 */
const isIn = ({ from }: ScriptSection, next: ScriptSection | undefined, turn: Turn) =>
  turn.from >= from && turn.from < (next?.from ?? Infinity);

/** The paragraph that a word stands in. */
const turnOf = (turns: readonly Turn[], at: number): Turn => turns.findLast(({ from }) => from <= at)!;

/**
 * Adds up the blocks' lengths until the sum exceeds the index. With blocks of 3 and 4 words, index
 * 2 lies in the first, and 3 in the second, as 3 > 3 fails and 7 > 3 holds. Empty blocks are
 * passed over; an index past the end gives undefined.
 */
function blockAt(blocks: readonly ScriptBlock[], at: number): ScriptBlock | undefined {
  let count = 0;
  return blocks.find((block) => (count += block.words.length) > at);
}
