/*
 * Draws the script column: a head with tools, a search field, a line of figures, the text itself
 * and the bars under it. The blocks come from useScript, are regrouped by speakerFiles where that
 * gives a result, and are then flattened into one list of words from which search, retakes,
 * suggestions and the offered cleanup are worked out. The search text, its step, the folded
 * sections and the open suggestion are held here and handed down, so that the head, ScriptBody and
 * SuggestionsBar agree. Edits and notices go out through the film from useFilm.
 */
import { cleanupStretches } from '@vantora/core/words/script/cleanupStretches.ts';
import { cleanupSummary } from '@vantora/core/words/script/cleanupSummary.ts';
import { findRetakes } from '@vantora/core/words/script/findRetakes.ts';
import { scriptSummary } from '@vantora/core/words/script/scriptSummary.ts';
import { speakerFiles } from '@vantora/core/words/script/speakerFiles.ts';
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { showCombo } from '@vantora/kit/keys/showCombo.ts';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import { EmptyPlace } from '@vantora/kit/pieces/EmptyPlace.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { useCallback, useEffect, useMemo, useRef, useState, type KeyboardEvent, type ReactNode } from 'react';
import { copyText } from '../frame/copyText.ts';
import { useFlag } from '../frame/flags.ts';
import { reserveNote } from '../frame/notices/reserveRoom.ts';
import { track } from '../frame/reports.ts';
import { useFilm, useFilmState } from '../studio/FilmContext.ts';
import { HistoryButtons } from '../studio/HistoryButtons.tsx';
import { EmptyScript } from './EmptyScript.tsx';
import { LanguageMenu } from './LanguageMenu.tsx';
import { NewWordsBar } from './NewWordsBar.tsx';
import { ScriptBody } from './ScriptBody.tsx';
import { copyScript, findWords, sectionsOf, shortenedPauses, turnsOf, type CopyForm } from './scriptText.ts';
import { hintsOfFiles } from './speakerHints.ts';
import { SpeakerFileList } from './SpeakerFileList.tsx';
import { SuggestionsBar } from './suggestions/SuggestionsBar.tsx';
import { useSuggestions } from './suggestions/useSuggestions.ts';
import { TabEdits } from './tabEdits/TabEdits.tsx';
import { TranscriptLines } from './TranscriptLine.tsx';
import { useScriptSpans } from '../studio/words/scriptSpans.ts';
import { useScript } from './filmScript.ts';

/**
 * The keys are the forms that copyScript takes, the values their names in the copy menu, which
 * lists them in this order. Record makes a new CopyForm a type error until it is named here.
 */
const forms: Record<CopyForm, string> = {
  text: 'Words alone',
  speakers: 'With speakers',
  timestamps: 'With times',
};

/** The film's words, to read and to cut it by. */
export function ScriptPanel({ project, onClose }: { project: RecentProject; onClose: () => void }) {
  const film = useFilm();
  const refused = useFilmState((state) => state.locks.refused);
  const { blocks: perClip, cutSeconds, rows, speakers, hints: heardNames } = useScript();
  // Null leaves the blocks, the hints and the sections to what useScript gave; otherwise the
  // regrouped files take over in those three places, and SpeakerFileList is drawn too.
  const talk = useMemo(() => speakerFiles(perClip ?? []), [perClip]);
  const hints = useMemo(() => (talk ? hintsOfFiles(talk.files, heardNames) : heardNames), [talk, heardNames]);
  // Missing blocks mean that the words are still being read, and the status line below stands for
  // them. An empty list means that they were read and there are none.
  const blocks = talk?.blocks ?? perClip;
  const hasTabEdits = useFlag('desktop-tab-edits');
  // Null is a closed search, an empty string an open one with nothing typed yet. Tests for the
  // field must therefore compare with null and not go by truthiness.
  const [sought, setSought] = useState<string | null>(null);
  const field = useRef<HTMLInputElement>(null);
  // Counts presses of Enter and is not itself a place in the matches: it may fall below zero or
  // run past the last one.
  const [step, setStep] = useState(0);
  // The list keeps its identity until the blocks change. The memos here and in Cleanup depend on
  // that; a fresh array in each render would make them all work anew.
  const words = useMemo(() => blocks?.flatMap((block) => block.words) ?? [], [blocks]);
  const found = useMemo(() => (sought === null ? [] : findWords(words, sought)), [words, sought]);
  const suggestions = useSuggestions(words);
  const retakes = useMemo(() => findRetakes(words), [words]);
  // Set by ScriptBody through onSuggestion and read by SuggestionsBar as the one to open.
  const [suggestion, setSuggestion] = useState<string | null>(null);
  // Brings the step into the range of the matches from either side. With 5 matches, step 7 gives
  // 2, and step -1 gives -1, then 4, the last one. Without matches it is 0, since a remainder by
  // zero would be NaN.
  const at = found.length > 0 ? ((step % found.length) + found.length) % found.length : 0;

  const recordings = rows.filter(({ readable }) => readable).map(({ src }) => src);
  // One string in place of an array: effects compare by identity, and the array above is new in
  // each render, so it would start the preparing again every time.
  const spokenIn = recordings.join('\n');
  useEffect(() => {
    // No readable recording gives an empty string, which asks for nothing. A failure is swallowed,
    // as this is only a head start and the panel draws without it.
    if (spokenIn) void desktop.words.prepare(project.path, spokenIn.split('\n')).catch(() => undefined);
  }, [project.path, spokenIn]);

  const heard = words.filter(({ cut }) => !cut);
  // Only the uncut words themselves count, not the silence between them: two of 0.4 s and 0.6 s,
  // with a cut word between, make 1.0 s.
  const spoken = heard.reduce((sum, { start, end }) => sum + end - start, 0);
  // Missing or empty pieces fall out before the join, so that no stray comma is left. While a
  // search has text, the line drawn from this shows the place among the matches instead, such as
  // "2 of 5", or "0 of 0" when nothing fits.
  const summary = [
    ...(words.length > 0 ? [`${heard.length} words`, `${filmTime(spoken, 0)} spoken`] : []),
    blocks && scriptSummary(blocks, cutSeconds),
  ]
    .filter(Boolean)
    .join(', ');
  const sections = useMemo(() => sectionsOf(blocks ?? [], talk !== null), [blocks, talk]);
  // Holds the keys of the folded sections. Each change builds a new Set, because React takes the
  // same object for no change.
  const [folded, setFolded] = useState<ReadonlySet<string>>(new Set());
  // Works from the latest set and has no dependencies, so ScriptBody gets the same function in
  // each render. Folding a key twice is harmless in a Set, and so is opening one that is not
  // folded.
  const fold = useCallback(
    (keys: readonly string[], folds: boolean) =>
      setFolded((all) => new Set(folds ? [...all, ...keys] : [...all].filter((key) => !keys.includes(key)))),
    [],
  );
  // One folded section is enough to turn the button in the head to opening. With 1 of 4 folded,
  // the first press shows all four and the next one collapses them.
  const isAnyFolded = sections.some(({ key }) => folded.has(key));
  const cleaned = useMemo(() => cleanupSummary(blocks ?? []), [blocks]);
  // The outcome is told as a notice either way, so callers drop the promise.
  const copy = async (text: string) => film.edits.onNotice((await copyText(text)) ? 'Copied.' : 'Could not copy.');

  return (
    <section
      aria-label="Script"
      data-tab-edits
      className="flex min-h-0 flex-1 flex-col"
      onKeyDown={(event) => {
        // Where the key belongs to something else it passes on untouched; only an Escape that
        // closes the panel has its default prevented.
        if (event.key !== 'Escape' || !isForPanel(event)) return;
        event.preventDefault();
        onClose();
      }}
    >
      <div className="flex h-[38px] flex-none items-center pr-2.5 pl-3.5">
        <h2 className="cut-wide mr-auto flex-none text-title font-title">Script</h2>
        {rows[0] && <LanguageMenu project={project.path} rows={rows} />}
        {sections.length > 1 && (
          <IconButton
            size="tool"
            label={isAnyFolded ? 'Show every clip' : 'Collapse every clip'}
            onClick={() =>
              fold(
                sections.map(({ key }) => key),
                !isAnyFolded,
              )
            }
          >
            <Icon name={isAnyFolded ? 'chevronRight' : 'chevronDown'} size={15} />
          </IconButton>
        )}
        <UnlessChosen>
          <IconButton
            size="tool"
            label="Find in script"
            shortcut={showCombo('mod+f')}
            on={sought !== null}
            disabled={words.length === 0}
            onClick={() => setSought(sought === null ? '' : null)}
          >
            <Icon name="search" size={15} />
          </IconButton>
          <DropdownMenu
            aria-label="Copy the script"
            align="end"
            trigger={
              <IconButton size="tool" label="Copy the script" disabled={words.length === 0}>
                <Icon name="copy" size={15} />
              </IconButton>
            }
          >
            {Object.entries(forms)
              .filter(([form]) => form !== 'speakers' || words.some(({ speaker }) => speaker !== undefined))
              .map(([form, label]) => (
                <MenuItem
                  key={form}
                  onClick={() => {
                    // The report names the form alone, as in script_copy:text, and carries none of
                    // the words.
                    track(`script_copy:${form}`);
                    void copy(
                      copyScript(turnsOf(blocks ?? [], speakers), form as CopyForm, (time) => filmTime(time, 0)),
                    );
                  }}
                >
                  {label}
                </MenuItem>
              ))}
          </DropdownMenu>
        </UnlessChosen>
        <HistoryButtons size="tool" blocked={refused} />
        <IconButton
          size="tool"
          data-folds="script"
          label="Close the script"
          shortcut={showCombo('Escape')}
          onClick={onClose}
        >
          <Icon name="close" size={15} />
        </IconButton>
      </div>
      {sought !== null && (
        <Field
          ref={field}
          autoFocus
          size="tool"
          aria-label="Find in script"
          placeholder="Find words"
          value={sought}
          onChange={(event) => {
            setSought(event.currentTarget.value);
            // A step counted among the old matches means nothing among the new ones, so typing
            // starts again at the first.
            setStep(0);
          }}
          onKeyDown={(event) => {
            if (event.key === 'Escape') {
              // This takes away the field that has the focus, so the focus must be moved by hand.
              // The field is still in the page on the next line, as React applies the change after
              // the handler. Where no text is drawn, nothing is focused.
              setSought(null);
              // The keys go on from the words.
              event.currentTarget.closest('section')!.querySelector<HTMLElement>('[role=document]')?.focus();
            }
            // Shift goes back. From step 0 that gives -1, which the remainder above turns into the
            // last match.
            if (event.key === 'Enter') setStep(step + (event.shiftKey ? -1 : 1));
          }}
          className="mx-3.5 mb-1.5 flex-none"
        />
      )}
      {summary && (
        <p className="m-0 flex-none truncate px-3.5 pb-2 text-tool text-ink-3">
          {sought ? `${found.length > 0 ? at + 1 : 0} of ${found.length}` : summary}
        </p>
      )}
      {talk && <SpeakerFileList files={talk.files} speakers={speakers} />}
      {cleaned && <p className="m-0 flex-none px-3.5 pb-2 text-tool text-ink-3">The edit took out {cleaned}.</p>}
      <TranscriptLines project={project.path} rows={rows} />
      {!blocks ? (
        <p role="status" className="flex animate-late items-center gap-2 px-3.5 text-tool text-ink-2">
          <LiveDiamond /> Reading the words…
        </p>
      ) : words.length > 0 ? (
        <ScriptBody
          blocks={blocks}
          sections={sections}
          folded={folded}
          onFold={fold}
          speakers={speakers}
          hints={hints}
          retakes={retakes}
          suggestions={suggestions}
          onSuggestion={setSuggestion}
          found={found}
          foundAt={at}
          onFind={() => {
            // Text already sought is kept. If the field is closed there is no element to focus
            // yet, and its autoFocus does that once it is drawn; if it is open, the next line
            // brings the focus back to it.
            setSought(sought ?? '');
            field.current?.focus();
          }}
          onCopy={(text) => void copy(text)}
        />
      ) : rows.length > 0 ? (
        rows.every(({ state }) => state === 'ready') && (
          <EmptyPlace title="Nobody speaks in this film" className="mx-2.5">
            Recordings with words show them here.
          </EmptyPlace>
        )
      ) : (
        <EmptyScript />
      )}
      <NewWordsBar />
      {suggestions.length > 0 ? (
        <SuggestionsBar suggestions={suggestions} open={suggestion} />
      ) : (
        <Cleanup words={words} />
      )}
      {hasTabEdits && blocks && <TabEdits blocks={blocks} retakes={retakes} />}
    </section>
  );
}

/** A field keeps this key for itself, and so does a menu, which lies elsewhere in the page. */
function isForPanel({ currentTarget, target }: KeyboardEvent): boolean {
  // React events climb the tree of components, so a key pressed in a menu drawn elsewhere in the
  // page arrives here too, and contains, which asks the real page, turns it away. The second test
  // leaves Escape to the search field, which closes itself and not the panel.
  return currentTarget.contains(target as Node) && !(target as Element).matches('input');
}

/** What acts on the whole script gives way to the count of the chosen words. */
function UnlessChosen({ children }: { children: ReactNode }) {
  const { spans, words } = useScriptSpans();
  if (words === 0) return children;
  // Adds up the lengths of the spans, not the time from first to last: 1.0 to 2.5 and 4.0 to 4.5
  // show as 2.0 s.
  const seconds = spans.reduce((sum, { start, end }) => sum + end - start, 0);
  return (
    <span role="status" className="figures truncate px-1 text-tool text-ink-2">
      {words} {words === 1 ? 'word' : 'words'}
      {/* Those that are struck take no time. */}
      {seconds > 0 && `, ${seconds.toFixed(1)} s`}
    </span>
  );
}

/** Fillers and long pauses that are still in the film, cut by one press. */
function Cleanup({ words }: { words: Parameters<typeof cleanupStretches>[0] }) {
  const film = useFilm();
  const refused = useFilmState((state) => state.locks.refused);
  // Lasts as long as this bar is mounted, even when the words change. ScriptPanel swaps the bar
  // for SuggestionsBar while there are suggestions, and after that it starts unskipped.
  const [skipped, setSkipped] = useState(false);
  const { stretches, fillers, pauses, seconds } = useMemo(
    () => cleanupStretches(words, shortenedPauses(words)),
    [words],
  );
  if (stretches.length === 0 || skipped) return null;
  // Zero answers an empty array, which flat removes below, so that a kind with nothing in it
  // leaves no trace.
  const count = (number: number, one: string) => (number > 0 ? `${number} ${one}${number === 1 ? '' : 's'}` : []);
  // 3 fillers and 1 pause read "3 fillers and 1 long pause"; with no fillers and 2 pauses it is "2
  // long pauses". The same text names the edit when all are cut.
  const what = [count(fillers, 'filler'), count(pauses, 'long pause')].flat().join(' and ');
  return (
    <div
      ref={reserveNote}
      role="status"
      className="mx-2.5 mt-1.5 mb-2 flex flex-none items-center gap-2 rounded-panel bg-hover py-2 pr-2 pl-3 text-tool"
    >
      <span className="min-w-0 flex-1">
        <b className="font-strong">{what}</b>{' '}
        <span className="whitespace-nowrap text-ink-2">{seconds.toFixed(1)} s</span>
      </span>
      <Button
        kind="line"
        size="tool"
        blocked={refused}
        onClick={() => void film.edits.words.cutAll(stretches, `Cut ${what}`)}
      >
        Cut all
      </Button>
      <IconButton size="mini" label="Keep them" onClick={() => setSkipped(true)}>
        <Icon name="close" size={12} />
      </IconButton>
    </div>
  );
}
