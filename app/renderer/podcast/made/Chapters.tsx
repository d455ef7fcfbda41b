/*
 * Lists an episode's chapters, highlights the one being played and seeks the film when a time is
 * pressed. The chapters come with the show notes in the status, while the player and the current
 * place come from the film. Without chapters the fold offers to ask for the notes in the chat
 * instead.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { TimeChip } from '@vantora/kit/marks/TimeChip.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { askInChat } from '../../composer/projectChat.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { Fold } from './Fold.tsx';
import { usePlaceAt } from './onAir.ts';
import { ShowNotesDialog } from './ShowNotesDialog.tsx';
import type { DoneStatus } from '../podcastStore.ts';

/**
 * Handed to the project's chat as the request. It has to name chapters, since this list is filled
 * from the notes.
 */
const ask = 'Write the show notes of this episode: a title, a summary, chapters, key points and quotes.';

/** Where the talk turns to something else. */
export function Chapters({ project, status }: { project: Folder; status: DoneStatus }) {
  const { player } = useFilm();
  const { notes } = status;
  // An empty list stands in for missing notes, so the hook below can run before the early return;
  // hooks must be called in the same order on every render.
  const chapters = notes?.chapters ?? [];
  // Needs chapters sorted by time. With starts at 0, 90 and 300 s, second 120 gives index 1.
  // Before the first start it gives -1, and no row is current.
  const now = usePlaceAt((time) => chapters.findLastIndex((chapter) => chapter.time <= time));
  // Notes may exist without chapters; their dialog is then still offered below the button.
  if (!notes || chapters.length === 0)
    return (
      <Fold title="Chapters" summary="None yet">
        <p className="mb-1.5 text-ink-2">Zibbo writes them with the show notes, from what is said.</p>
        <Button
          size="tool"
          kind="line"
          className="mb-2"
          onClick={() => askInChat(project, ask, 'Send it and Zibbo writes them.')}
        >
          Ask for show notes
        </Button>
        {notes && <ShowNotesDialog notes={notes} />}
      </Fold>
    );
  // Rows are keyed by their start, so two chapters must not begin at the same time.
  return (
    <Fold
      title="Chapters"
      defaultCollapsed={false}
      accessory={<ShowNotesDialog notes={notes} />}
      summary={String(chapters.length)}
    >
      {notes.stale && <p className="mb-1 text-ink-3">The cut has changed since they were written.</p>}
      <ol aria-label="Chapters" className="-mx-1.5 mb-1">
        {chapters.map(({ time, title }, index) => (
          <li
            key={time}
            data-current={index === now || undefined}
            className="grid h-tool grid-cols-[48px_1fr] items-center rounded-[5px] px-1.5 text-ink-2 hover:bg-hover data-current:font-strong data-current:text-ink"
          >
            {index === now ? (
              <span className="-ml-1.5 justify-self-start">
                <TimeChip seconds={time} digits={0} onSeek={player.seek} />
              </span>
            ) : (
              <button
                type="button"
                aria-label={`Go to ${title}`}
                onClick={() => player.seek(time)}
                className="figures justify-self-start rounded-clip text-ink-3 hover:text-ink"
              >
                {filmTime(time, 0)}
              </button>
            )}
            <span className="truncate select-text" title={title}>
              {title}
            </span>
          </li>
        ))}
      </ol>
    </Fold>
  );
}
