/*
 * Marks each chapter time that lies strictly inside the film, placed by its share of the length:
 * 15 of 60 seconds stands at 25%. With a duration of 0 no time passes the filter, so nothing is
 * divided by it.
 */
import { usePlayer } from '../studio/FilmContext.ts';
import { useChapters } from '../studio/store/chapters.ts';

/** Chapters part the film's length. */
export function ChapterGaps() {
  const times = useChapters((chapters) => chapters.times);
  const duration = usePlayer((state) => state.duration);
  return times
    .filter((time) => time > 0 && time < duration)
    .map((time) => (
      <i
        key={time}
        data-chapter-gap
        className="pointer-events-none absolute top-1.5 h-1.5 w-[3px] -translate-x-1/2 bg-stage"
        style={{ left: `${(time / duration) * 100}%` }}
      />
    ));
}
