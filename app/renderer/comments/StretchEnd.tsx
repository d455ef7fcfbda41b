/*
 * Shows a handle at one end of the stretch in a comment draft and lets the person shift it by key
 * or by drag. Both ways end in `move`, which keeps the time in bounds, writes it to the draft and
 * seeks the player there. A drag first passes through `moveEnd`, which may catch the edge of a
 * clip.
 */
import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { stepTimeForKey } from '../player/controls/stepTime.ts';
import { useFilm, usePlayer } from '../studio/FilmContext.ts';
import type { CommentDraft } from '../composer/comments/commentDraft.ts';
import { letGoOfEnd, moveEnd } from './drawStretch.ts';
import { changeDraft } from './pointAt.ts';

const SHORTEST: Seconds = 0.1;

/** One end of the stretch that a comment is about, as long as it is being written. */
export function StretchEnd({ draft, which }: { draft: CommentDraft; which: 'start' | 'end' }) {
  const film = useFilm();
  const duration = usePlayer((player) => player.duration);
  const { end = draft.time, id, time: start } = draft;
  const at = which === 'start' ? start : end;

  function move(wanted: Seconds) {
    // The ends can't cross or meet. With a stretch from 2 to 5, the start dragged to 6 stops at
    // 4.9, and the end dragged to 1 stops at 2.1.
    const time =
      which === 'start'
        ? Math.max(0, Math.min(wanted, end - SHORTEST))
        : Math.min(duration, Math.max(wanted, start + SHORTEST));
    changeDraft(film, id, which === 'start' ? { time } : { end: time });
    film.player.seek(time);
  }

  return (
    <button
      type="button"
      data-stretch-end={which}
      aria-label={which === 'start' ? 'Start of the stretch' : 'End of the stretch'}
      className="pointer-events-auto absolute top-0 h-[18px] w-2.5 -translate-x-1/2 cursor-ew-resize touch-none rounded-[3px] after:absolute after:inset-x-[3.5px] after:inset-y-0.5 after:rounded-full after:bg-accent"
      style={{ left: `${(at / duration) * 100}%` }}
      onKeyDown={(event) => {
        const time = stepTimeForKey(event, at, duration);
        if (time === null) return;
        event.preventDefault();
        event.stopPropagation();
        move(time);
      }}
      onPointerDown={(press) => {
        if (press.button !== 0) return;
        press.stopPropagation(); // the ruler would begin another stretch
        // The parent's box stands for the whole duration. It is measured once, at the press.
        const { left, width } = press.currentTarget.parentElement!.getBoundingClientRect();
        followPointer(press, {
          onMove: (_, { clientX }) => move(moveEnd(clientX, (x) => ((x - left) / width) * duration)),
          onEnd(kept) {
            letGoOfEnd();
            // `at` is still the time from the press, so a cancelled drag puts the end back there.
            if (!kept) move(at);
          },
        });
      }}
    />
  );
}
