/*
 * Shows how many cuts are suggested and how much time they would save, with buttons for all of
 * them and, above, for the one whose words were pressed. Both rows of buttons share `keep` and
 * `cut`. Cutting edits the film first and then settles the suggestions through `keep`, so a
 * suggestion leaves the undecided ones only after its cut is done.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { projectChat } from '../../composer/projectChat.ts';
import { reserveNote } from '../../frame/notices/reserveRoom.ts';
import { useFilm, useFilmState } from '../../studio/FilmContext.ts';
import type { Suggestion } from './useSuggestions.ts';

interface SuggestionsBarProps {
  suggestions: readonly Suggestion[];
  /** The one whose words were pressed. */
  open: string | null;
}

/** What an agent would cut, for the person to decide. */
export function SuggestionsBar({ suggestions, open }: SuggestionsBarProps) {
  const film = useFilm();
  // This blocks the Cut buttons alone. Keeping just decides rows of the request, so it stays
  // possible.
  const refused = useFilmState((state) => state.locks.refused);
  // Undefined when nothing was pressed or the pressed one is no longer suggested, and then the
  // upper row is not drawn.
  const opened = suggestions.find(({ id }) => id === open);
  const { rows } = projectChat(film.path);
  // Start and end are times in the film, so cuts of 1.2 s and 0.8 s are told as 2.0 s shorter.
  const seconds = suggestions.reduce((sum, { target }) => sum + target.end - target.start, 0);
  const count = `${suggestions.length} suggested ${suggestions.length === 1 ? 'cut' : 'cuts'}`;

  const keep = (all: readonly Suggestion[]) =>
    rows.decide(
      all.map(({ id }) => id),
      'keep',
    );
  async function cut(all: readonly Suggestion[]) {
    // `count` speaks of the whole list, which fits because `cut` is called with either one
    // suggestion or all of them.
    const label = all.length === 1 ? `Cut “${all[0]!.target.text}”` : `Cut ${count}`;
    const stretches = all.map(({ target: { src, from, to, text, take } }) => ({
      src,
      from,
      to,
      text,
      ...(take !== undefined && { take }),
    }));
    const done = await film.edits.words.cutAll(stretches, label);
    // Stretches pair with suggestions by index and are looked up in `done` by identity, so a
    // copied stretch would match nothing. Those not in `done` stay undecided.
    keep(all.filter((_, at) => done.includes(stretches[at]!)));
  }

  return (
    <div
      ref={reserveNote}
      role="status"
      data-script-suggest
      className="mx-2.5 mt-1.5 mb-2 flex-none rounded-panel bg-hover py-2 pr-2 pl-3 text-tool"
    >
      {opened && (
        <div data-why className="mb-2 flex items-center gap-1.5 border-b border-line pb-2">
          <span className="min-w-0 flex-1">{opened.why || `“${opened.target.text}”`}</span>
          <Button kind="plain" size="tool" onClick={() => keep([opened])}>
            Keep
          </Button>
          <Button kind="line" size="tool" blocked={refused} onClick={() => void cut([opened])}>
            Cut
          </Button>
        </div>
      )}
      <div className="flex items-center gap-1.5">
        <span className="min-w-0 flex-1">
          <b className="font-strong">{count}</b>
          <span className="text-ink-2">, {seconds.toFixed(1)} s shorter</span>
        </span>
        <Button kind="plain" size="tool" onClick={() => keep(suggestions)}>
          Keep all
        </Button>
        <Button kind="line" size="tool" blocked={refused} onClick={() => void cut(suggestions)}>
          Cut all
        </Button>
      </div>
    </div>
  );
}
