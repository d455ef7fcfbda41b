/*
 * Covers the stage with what the chosen tab calls for: the original clip, a grid of videos, or the
 * view that a kind of tab has registered in `projectParts`. `useChosenTabs` decides which of them
 * applies, and this code only draws the answer.
 */
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { PreparingSign } from '../../media/PreparingSign.tsx';
import { usePlayableVideo } from '../../media/playableVideo.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { useFileAddress } from '../../studio/frameToken.ts';
import { projectParts } from '../projectParts.tsx';
import { ClipGrid } from './ClipGrid.tsx';
import { useChosenTabs } from './useChosenTabs.ts';

/** What the shown tab puts in the place of the film and its bar. The film stays loaded behind it. */
export function CoveringTab() {
  const { tabs, shownTab, onStage, video } = useChosenTabs();
  // Undefined for a tab without a registered view; then nothing is drawn for it here.
  const Kind = projectParts.tabs[shownTab]?.view;
  // The key gives each video tab a grid of its own, with a new player and looping switched on
  // again.
  return (
    <div role="tabpanel" className="absolute inset-0 bg-stage">
      {onStage && <OriginalStage {...tabs.original!} />}
      {video && <ClipGrid key={video.id} tab={video} />}
      {Kind && <Kind />}
    </div>
  );
}

function OriginalStage({ clip, label }: { clip: ProjectPath; label: string }) {
  // Plays muted because browsers hold back autoplay with sound.
  const { hasFailed, isPreparing, video } = usePlayableVideo(useFileAddress(useFilm().id)(clip));
  return (
    <div data-original-stage className="absolute inset-x-2.5 top-0 bottom-2.5 grid place-items-center">
      {hasFailed ? (
        <p role="status" className="text-read text-ink-2">
          Original unavailable
        </p>
      ) : (
        <video {...video} autoPlay muted loop playsInline className="absolute inset-0 size-full object-contain" />
      )}
      {isPreparing && <PreparingSign />}
      <span className="absolute top-1.5 left-1.5 rounded-pill bg-scrim-film px-2.5 py-1 text-micro text-film">
        {label}
      </span>
    </div>
  );
}
