/*
 * Floats a toolbar at the chosen words and turns its buttons into edits, comments or requests to
 * the agent. The plan from selectionStretch decides what is offered: cutting or putting back,
 * muting, correcting. Cutting, muting and copying are left to the parent through callbacks, while
 * new words and added layers start here and end with onDone. The bar measures itself and the words
 * after each change of selection, and stays hidden until it has a place.
 */
import { selectionStretch } from '@vantora/core/words/script/selectionStretch.ts';
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { showCombo } from '@vantora/kit/keys/showCombo.ts';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuGroup } from '@vantora/kit/popups/MenuGroup.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import type { ScriptBlock } from '@vantora/studio-contracts/words/script.ts';
import type { ScriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import { useEffect, useLayoutEffect, useRef, useState, type RefObject } from 'react';
import { accountNow } from '../account/accountStore.ts';
import { engineInUse, useAgentChoice } from '../composer/agents/agentChoice.ts';
import { commentOnStretch } from '../comments/pointAt.ts';
import { useFilm, useFilmState } from '../studio/FilmContext.ts';
import { speakNewWords, typedWords } from './newWords.ts';
import { LAYERS, stageWords, wordTarget } from './stageWords.ts';

interface SelectionBarProps {
  body: RefObject<HTMLDivElement | null>;
  /**
   * First and last are positions in the script, the same numbers that the words carry in data-w;
   * the bar finds their elements by them.
   */
  first: number;
  last: number;
  chosen: readonly ScriptWord[];
  /** The clip that says the first of them. */
  block: ScriptBlock;
  /**
   * The parent holds whether the correcting field is open; the bar only asks for a change through
   * onFixing.
   */
  fixing: boolean;
  onFixing: (on: boolean) => void;
  /**
   * False cuts the words or puts them back, whichever the plan says; true mutes them.
   */
  onChange: (isMuting: boolean) => void;
  onCopy: () => void;
  onDone: () => void;
}

/** Words that can be changed at once. */
const MOST_FIXED = 30;

/** Under the chosen words: what can be done with them. */
export function SelectionBar({ body, first, last, chosen, block, fixing, onFixing, ...on }: SelectionBarProps) {
  const { onChange, onCopy, onDone } = on;
  const film = useFilm();
  // Without an engine in use, the menu speaks of "your agent".
  const agent = useAgentChoice((choice) => engineInUse(choice, film.path)?.label) ?? 'your agent';
  const refused = useFilmState((state) => state.locks.refused);
  const bar = useRef<HTMLDivElement>(null);
  const [place, setPlace] = useState<{ left: number; top: number }>();
  // Carries the kind of edit, the stretch with its text, and the count that is held against
  // MOST_FIXED.
  const planned = selectionStretch(chosen, false);
  // The same question asked for muting; null means that there is nothing to mute, and the button
  // is left out.
  const canMute = selectionStretch(chosen, true) !== null;

  // Runs before the browser paints, so the bar is not seen jumping. It runs again when fixing
  // changes, because the field and the buttons differ in width.
  useLayoutEffect(() => {
    const view = body.current!;
    // A word that is not drawn has no element, and the box of the whole view stands in for it.
    const boxes = [first, last].map((at) => (view.querySelector(`[data-w="${at}"]`) ?? view).getBoundingClientRect());
    const [box, own] = [view.getBoundingClientRect(), bar.current!.getBoundingClientRect()];
    // Six pixels under the last word. With the view ending at 600 and a bar 36 high, a top of 580
    // would reach 616, so the bar goes above the first word instead.
    const below = boxes[1]!.bottom + 6;
    // What is chosen stays in sight: above it where there is no room below.
    const top = below + own.height > box.bottom ? boxes[0]!.top - own.height - 6 : below;
    // Centres the bar on the left edge of the last word and keeps it 14 pixels from the left and
    // 10 from the right. In a view 400 wide, a bar of 200 may start at most at 190: a word at 350
    // asks for 250 and gets 190, one at 50 asks for -50 and gets 14. Adding scrollTop turns a
    // height in the window into one in the scrolled text.
    setPlace({
      left: Math.min(Math.max(14, boxes[1]!.left - box.left - own.width / 2), Math.max(14, box.width - own.width - 10)),
      top: top - box.top + view.scrollTop,
    });
  }, [body, first, last, block, fixing]);
  // The cleanup does the work: when other words are chosen or the bar goes away, correcting ends,
  // so that the field never opens by itself on a new selection.
  useEffect(() => () => onFixing(false), [first, last, onFixing]);

  if (!planned) return null;
  // The end is the latest of all, not that of the last word: ends of 4.2, 5.0 and 4.8 give 5.0. At
  // least one word must be chosen.
  const span = { start: chosen[0]!.start, end: Math.max(...chosen.map(({ end }) => end)) };
  /** A voice says them at once; where there is none, the agent gets them with the next message. */
  function fix(text: string) {
    if (!accountNow()) return stage({ action: 'fix', replacement: text });
    // The speaking is not waited for; onDone follows at once.
    void speakNewWords(film, { ...planned!.stretch, take: block.family }, text);
    onDone();
  }
  /** It goes with the next message: the agent makes it. */
  function stage(words: NonNullable<EditRow['words']>) {
    const target = wordTarget(chosen, block);
    // Without a target nothing is staged and onDone is not called, so the bar stays with its
    // words.
    if (!target) return;
    // Goes before onDone, as it is handed the bar's own element, which the end of the selection
    // may take away.
    stageWords(film, target, words, bar.current!);
    onDone();
  }
  // Also hides correcting and the layers, which make no sense for words that are out of the film.
  const isBack = planned.kind === 'restore';
  return (
    <div
      ref={bar}
      role="toolbar"
      aria-label="Selected words"
      data-script-bar
      className="absolute z-3 flex animate-late items-center gap-px rounded-pill bg-raised p-1 text-tool shadow-pop"
      style={{ ...place, ...(!place && { visibility: 'hidden' }) }}
      // What is pressed here, in its menu too, is no press on the text.
      onPointerDown={(event) => event.stopPropagation()}
      onPointerUp={(event) => event.stopPropagation()}
      onPointerOver={(event) => event.stopPropagation()}
      onClick={(event) => event.stopPropagation()}
      onDoubleClick={(event) => event.stopPropagation()}
      onKeyDown={(event) => {
        event.stopPropagation();
        // Keys from the menu bubble here through React though its elements lie elsewhere. The test
        // lets Escape close the menu without giving up the selection.
        if (event.key === 'Escape' && bar.current!.contains(event.target as Node)) onDone();
      }}
    >
      {fixing ? (
        <input
          autoFocus
          aria-label="Correct these words"
          title="Enter to save, Esc to cancel"
          defaultValue={typedWords(film.path, planned.stretch)}
          className="h-control w-60 rounded-pill bg-field px-3 text-ink outline-none"
          onKeyDown={(event) => {
            // Keeps Escape from the bar's own handler, so that it leaves the field but not the
            // chosen words.
            event.stopPropagation();
            if (event.key !== 'Enter' && event.key !== 'Escape') return;
            // Read before onFixing, which takes the field away.
            const text = event.currentTarget.value.trim();
            onFixing(false);
            // The keys go on from the words.
            body.current!.focus({ preventScroll: true });
            // Compared with the words as they are said, not with what the field opened with: text
            // offered by typedWords that differs from them is sent on Enter even if untouched.
            // Spaces around it do not count as a change.
            if (event.key === 'Escape' || !text || text === planned.stretch.text) return;
            fix(text);
          }}
        />
      ) : (
        <>
          <Button
            kind="plain"
            size="control"
            icon={<Icon name={isBack ? 'undo' : 'scissors'} size={14} />}
            blocked={refused}
            title={
              isBack
                ? 'Puts these words back in the video (⌫)'
                : 'Leaves these words out of the video; they stay here, struck (⌫)'
            }
            onClick={() => onChange(false)}
          >
            {isBack ? 'Put back' : 'Cut'}
          </Button>
          {canMute && (
            <Button
              kind="plain"
              size="control"
              icon={<Icon name="volumeMuted" size={14} />}
              blocked={refused}
              onClick={() => onChange(true)}
            >
              Mute
            </Button>
          )}
          {!isBack && planned.count <= MOST_FIXED && (
            <IconButton label="Fix these words" shortcut="F" blocked={refused} onClick={() => onFixing(true)}>
              <Icon name="edit" size={14} />
            </IconButton>
          )}
          <IconButton
            label="Comment"
            onClick={() => {
              // Opens a comment on the span without a text; the menu's item below hands over an
              // opening as well.
              commentOnStretch(film, span);
              onDone();
            }}
          >
            <Icon name="chat" size={14} />
          </IconButton>
          <DropdownMenu
            aria-label="More for these words"
            align="end"
            trigger={
              <IconButton label="More for these words">
                <Icon name="more" size={14} />
              </IconButton>
            }
          >
            <MenuItem icon={<Icon name="copy" size={14} />} shortcut={showCombo('mod+c')} onClick={onCopy}>
              Copy
            </MenuItem>
            <MenuItem
              icon={<Icon name="comment" size={14} />}
              onClick={() => {
                // Quotes every chosen word, struck ones too, so that the agent is told which words
                // are meant along with their times.
                const said = chosen.map(({ text }) => text).join(' ');
                commentOnStretch(film, span, `About “${said}” (${filmTime(span.start)} to ${filmTime(span.end)}): `);
                onDone();
              }}
            >
              Ask {agent} about these words
            </MenuItem>
            {!isBack && (
              <>
                <MenuSeparator />
                <MenuGroup label="On these words">
                  {LAYERS.map(({ id, name, icon }) => (
                    <MenuItem
                      key={id}
                      icon={<Icon name={icon} size={14} />}
                      onClick={() =>
                        stage({
                          action: 'add',
                          layer: id,
                          ...(id === 'title' && { replacement: planned.stretch.text }),
                        })
                      }
                    >
                      {name}
                    </MenuItem>
                  ))}
                </MenuGroup>
              </>
            )}
          </DropdownMenu>
        </>
      )}
    </div>
  );
}
