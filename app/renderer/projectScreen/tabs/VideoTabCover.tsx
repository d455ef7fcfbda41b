/*
 * Lays a cover over the timeline while a video tab is shown, with a button that leads back to the
 * film's tab. The children stay mounted below the cover, so they keep their state, but `inert`
 * takes them out of reach of pointer and focus.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import type { ReactNode } from 'react';
import { useFilm } from '../../studio/FilmContext.ts';
import { FILM_TAB, showTab } from '../../studio/tabs/stageTabs.ts';
import { useChosenTabs } from './useChosenTabs.ts';
import { labelOfVideos } from '../../studio/tabs/videoTabs.ts';

/** While video files are shown, the timeline below would seem to be theirs. */
export function VideoTabCover({ open, children }: { open: boolean; children: ReactNode }) {
  const film = useFilm();
  const { video } = useChosenTabs();
  // Holds the shown video tab itself, not a boolean, because the text below names its videos. It
  // is falsy when the timeline is closed or no video tab is shown.
  const covering = open && video;
  return (
    <div className="relative flex-none">
      <div inert={Boolean(covering)}>{children}</div>
      {covering && (
        <div
          data-video-timeline-cover
          className="absolute inset-0 z-7 grid place-content-center justify-items-center gap-3 bg-ground px-6 text-read text-ink-2"
        >
          <p className="max-w-110">
            <b className="font-strong text-ink">{labelOfVideos(covering)}</b> plays video files, not a composition, so
            there is no timeline here. The timeline follows Main and its compositions.
          </p>
          <Button kind="line" onClick={() => showTab(film, FILM_TAB)}>
            Back to the timeline
          </Button>
        </div>
      )}
    </div>
  );
}
