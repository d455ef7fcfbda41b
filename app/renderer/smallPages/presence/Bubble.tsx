/*
 * A button that shows a spoken line, with the newest picture of the film above it, and passes a
 * click on to the overlay. The picture is left out while there is none, and the live mark shows
 * only while `running` holds.
 */
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import type { PresenceView } from '@vantora/studio-contracts/bridge/areas/presenceOverlay.ts';
import { shortAge } from '../../frame/relativeTime.ts';
import { useNow } from '../../frame/useNow.ts';
import { FilmNow, type FilmPictures } from './FilmNow.tsx';
import { overlay } from './overlay.ts';

/**
 * `since` is a time in milliseconds, or null where no age is to be shown.
 */
interface BubbleProps extends Pick<PresenceView, 'running' | 'since'> {
  line: string;
  film: FilmPictures;
}

/** What Zibbo says, over the film that it is about. */
export function Bubble({ film, line, running, since }: BubbleProps) {
  return (
    <button
      type="button"
      data-part
      aria-label={`${line}. Return to Vantora`}
      onClick={() => overlay.click()}
      className="block w-[300px] overflow-hidden rounded-panel border border-line bg-raised text-left text-read text-ink hover:bg-field"
    >
      {film.now !== null && <FilmNow {...film} />}
      <span className="flex items-baseline gap-2 px-3 py-2.5">
        {running && <LiveDiamond />}
        <span className="line-clamp-3 min-w-0 flex-1">{line}</span>
        {since !== null && <Age since={since} />}
      </span>
    </button>
  );
}

/**
 * Holds the clock apart from the bubble, so that a new time redraws only this part.
 */
function Age({ since }: { since: number }) {
  const now = useNow();
  // Nothing shows in the first minute: 59,999 ms give null, 60,000 give an age.
  return now - since < 60_000 ? null : (
    <span className="figures flex-none text-tool text-ink-3">{shortAge(since, now)}</span>
  );
}
