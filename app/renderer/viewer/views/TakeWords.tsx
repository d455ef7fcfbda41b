/*
 * Lists the words of a recording in lines, lets them be searched and copied, and turns a press on
 * a word or a line's time into a seek. Each word carries its index in the full word list as
 * `data-w`, and both the click handler and the highlighter find words by that number. The
 * highlight runs outside React: a frame loop reads the player's time and moves one attribute in
 * the DOM, so playback renders nothing anew.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { SearchField } from '@vantora/kit/controls/SearchField.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type { Folder, Seconds } from '@vantora/studio-contracts/units.ts';
import { useEffect, useMemo, useRef, useState, type ReactNode } from 'react';
import { copyText } from '../../frame/copyText.ts';
import type { ClipTabPlayer } from '../../studio/tabs/clipTabPlayer.ts';
import { TranscriptLine } from '../../words/TranscriptLine.tsx';
import { spokenLines, wordAt } from './spokenLines.ts';
import type { Said } from './useTakeWords.ts';

interface TakeWordsProps extends Said {
  project: Folder;
  player: ClipTabPlayer;
  description: string | undefined;
  action: ReactNode;
}

/** The map of a recording: a press on a word goes there, and the one that is heard is green. */
export function TakeWords({ action, description, player, project, row, words }: TakeWordsProps) {
  const list = useRef<HTMLDivElement>(null);
  // The search field gets this button as what opened it, along with the way to close it.
  const opener = useRef<HTMLButtonElement>(null);
  // Null means the field is closed, an empty string that it is open and filters nothing yet.
  // Closing sets null, which also brings all lines back.
  const [search, setSearch] = useState<string | null>(null);
  // Trimmed and in lower case, so a search of spaces alone filters nothing.
  const wanted = search?.trim().toLowerCase() ?? '';
  const lines = useMemo(() => spokenLines(words), [words]);
  // Joins words with single spaces, so a search can span several words of one line but not run on
  // from one line into the next.
  const textOf = (line: (typeof lines)[number]) => line.words.map(({ text }) => text).join(' ');
  // Filters whole lines and leaves each line's `from` alone, so the word indices hold while a
  // search is on.
  const found = wanted ? lines.filter((line) => textOf(line).toLowerCase().includes(wanted)) : lines;
  // The list is mounted by the time an effect runs, which is why its ref can be relied on. A
  // changed filter, word list or player ends the old loop, which clears its mark, and starts one
  // that remembers no word.
  useEffect(() => followSpoken(list.current!, player, (time) => wordAt(words, time)), [player, words, wanted]);
  const go = (time: Seconds) => player.seek(time);

  return (
    <aside aria-label="Words" className="flex w-[348px] flex-none flex-col pl-5 max-[1240px]:w-[300px]">
      <div className="flex h-11 flex-none items-center gap-0.5">
        <h3 className="cut-wide flex-1 text-title">Words</h3>
        {words.length > 0 && (
          <>
            <IconButton
              ref={opener}
              label="Search words"
              on={search !== null}
              onClick={() => setSearch(search === null ? '' : null)}
            >
              <Icon name="search" />
            </IconButton>
            <IconButton label="Copy words" onClick={() => void copyText(lines.map(textOf).join('\n'))}>
              <Icon name="copy" />
            </IconButton>
          </>
        )}
      </div>
      {search !== null && (
        <SearchField
          autoFocus
          size="tool"
          aria-label="Search words"
          placeholder="Search words"
          value={search}
          onSearch={setSearch}
          opened={{ by: opener, onClose: () => setSearch(null) }}
          className="mb-2 flex-none"
        />
      )}
      <div
        ref={list}
        data-viewer-words
        className="min-h-0 flex-1 overflow-y-auto text-read leading-[21px]"
        onClick={({ target }) => {
          // One handler serves all words. The time buttons lie outside any `data-w` element, so
          // their clicks, which bubble up to here as well, find nothing and do not seek twice.
          const place = (target as HTMLElement).closest<HTMLElement>('[data-w]')?.dataset.w;
          // The attribute is an index into `words`, not into the line: the third word of a line
          // with `from` 12 carries 14.
          if (place !== undefined) go(words[Number(place)]!.start);
        }}
      >
        {found.map((line) => {
          // Relies on each line having at least one word; its first word gives both the label and
          // the place the button seeks to.
          const time = filmTime(line.words[0]!.start, 0);
          return (
            <div key={line.from} className="flex gap-1 py-1">
              <button
                type="button"
                aria-label={`Go to ${time}`}
                onClick={() => go(line.words[0]!.start)}
                className="figures h-[21px] w-9 flex-none rounded-clip text-left text-micro text-ink-3 hover:text-ink"
              >
                {time}
              </button>
              <p className="min-w-0 cursor-pointer">
                {line.words.map(({ text }, at) => (
                  <span
                    key={at}
                    data-w={line.from + at}
                    className="rounded-[3px] py-px hover:bg-hover data-lit:bg-accent-soft data-lit:text-accent-ink"
                  >
                    {`${text} `}
                  </span>
                ))}
              </p>
            </div>
          );
        })}
        {wanted && found.length === 0 && <p className="text-ink-2">Nobody says that. Try another word.</p>}
      </div>
      {row && row.state !== 'ready' && (
        <div className="-mx-3.5">
          <TranscriptLine project={project} row={row} />
        </div>
      )}
      <div className="flex-none border-t border-line py-2.5 empty:hidden">
        {description && <p className="pb-2.5 text-tool text-ink-2">{description}</p>}
        {action}
      </div>
    </aside>
  );
}

/** Marks the word that is heard, one attribute a frame, and keeps it in sight. */
function followSpoken(list: HTMLElement, player: ClipTabPlayer, placeAt: (time: Seconds) => number): () => void {
  // The id of the frame asked for last; it must be kept up to date, or the cleanup would cancel a
  // frame long past and the loop would run on.
  let request = 0;
  let lit: HTMLElement | null = null;
  function draw() {
    const { time, playing } = player.read();
    // Looked up anew each frame, because a search can remove or bring back lines. If the word is
    // not in the list, this is null and the earlier mark goes out.
    const now = list.querySelector<HTMLElement>(`[data-w="${placeAt(time)}"]`);
    // The DOM is touched only when the word changes, not on each frame a word lasts.
    if (now !== lit) {
      lit?.removeAttribute('data-lit');
      now?.setAttribute('data-lit', '');
      // While paused the list stays where the person scrolled it. With 'nearest' a word already in
      // sight moves nothing.
      if (playing) now?.scrollIntoView({ block: 'nearest' });
      lit = now;
    }
    request = requestAnimationFrame(draw);
  }
  // The first draw is made at once, so the current word is marked without waiting for a frame.
  draw();
  return () => {
    cancelAnimationFrame(request);
    lit?.removeAttribute('data-lit');
  };
}
