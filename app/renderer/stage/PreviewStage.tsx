/*
 * Lays out the room the film plays in: the caller's row on top, the picture with its layers in the
 * middle, the scrubber and the bar below. The film's state gives the address that the player
 * element loads, and what lies over the picture is picked from that state too: a paused look, a
 * failure with its retry, or a loading sign. An original stands beside the picture, or lies over
 * it while it is building. A cover makes everything below the top row inert but leaves it mounted,
 * so the player element is not made anew when the cover goes.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { ChromeIsland } from '@vantora/kit/popups/ChromeIsland.tsx';
import { useEffect, useRef, useState, type ReactNode } from 'react';
import { ReviewerMarks } from '../chat/reviews/marks/ReviewerMarks.tsx';
import { CommentLayer } from '../comments/CommentLayer.tsx';
import { LoadingSign } from '../player/controls/LoadingSign.tsx';
import { useRestingControls } from '../player/controls/useRestingControls.ts';
import '../player/playerElement.ts';
import { NO_ANSWER } from '../player/player.ts';
import { QualityToast } from '../player/QualityToast.tsx';
import { useFilm, useFilmState, usePlayer } from '../studio/FilmContext.ts';
import { useFilmAddress } from '../studio/frameToken.ts';
import { StagePrompts } from './prompt/StagePrompts.tsx';
import { CanvasJobStatus } from './CanvasJobStatus.tsx';
import { EmptyPreview } from './EmptyPreview.tsx';
import { GuidesLayer } from './guides/GuidesLayer.tsx';
import { useOriginal } from './original/original.ts';
import { OriginalVideo } from './original/OriginalVideo.tsx';
import { PausedPreview, usePausedPreview } from './PausedPreview.tsx';
import { PosterCover } from './PosterCover.tsx';
import { PreviewBar } from './PreviewBar.tsx';
import { PreviewScrubber } from './PreviewScrubber.tsx';
import { followLoads } from './reopenPreview.ts';
import { RunMarks } from './runs/RunMarks.tsx';
import { StageHold } from './StageHold.tsx';
import { StageOverlay } from './StageOverlay.tsx';
import { useRemade } from './strip/remakes.ts';
import { useStageDrop } from './useStageDrop.ts';
import { FilmRoom } from './zoom/FilmRoom.tsx';

/**
 * Worn by both captions of a pair, so that the two pictures under them begin at the same height.
 */
const pairLabel = 'flex-none pb-1.5 text-center text-tool text-ink-2';

/** The film in its dark room: the picture, what lies on it, and the controls under it; or a `cover` in their place. */
export function PreviewStage({ top, cover }: { top: ReactNode; cover: ReactNode }) {
  const film = useFilm();
  // One element for three uses: the island itself, the resting controls that watch it, and the
  // bar, which is handed the same ref.
  const stage = useRef<HTMLDivElement>(null);
  const scene = useFilmState((state) => state.scene);
  const version = useFilmState((state) => state.version);
  const tried = useFilmState((state) => state.triedVariables);
  // The address follows the film, its scene, its version and the variables being tried. Without a
  // src no player element is mounted at all; failed leads to the alert over the picture.
  const { src, failed } = useFilmAddress(film.id, scene, version, tried);
  // The flag only draws the ring around the picture; the rest is spread onto the whole region, so
  // a drop counts on the controls as well.
  const { over, ...drop } = useStageDrop();
  const [silent, setSilent] = useState(false);
  // Both a flag and a text: the alert shows these words first, then NO_ANSWER for a silent film,
  // and the sentence about opening when neither applies.
  const ended = usePlayer((state) => state.ended);
  // A new film object makes the effect run again, so that loads are followed on the film now
  // shown. The silent flag is set from nowhere else.
  useEffect(() => followLoads(film, setSilent), [film]);
  useRemade();
  // While this holds, the player element and the poster are taken out of the page, and the paused
  // look is chosen before failure or loading. Its button gets resume.
  const [paused, resume] = usePausedPreview();
  // Resting controls fade and turn inert together, so nobody can tab to a button that is not seen.
  // They keep their room, and the picture does not change its size.
  const resting = useRestingControls(film.player, stage);
  const original = useOriginal();
  // Side by side only once the original is ready. While it is building it is laid over the picture
  // instead, and StageHold is left out then, since its opaque layer would hide it. With no
  // original both cases are falsy and the picture stands alone.
  const isPaired = original?.isShown && !original.isBuilding;
  return (
    <ChromeIsland
      ref={stage}
      chrome="night"
      role="region"
      aria-label="Film"
      data-stage
      {...drop}
      className="flex min-w-0 flex-1 flex-col overflow-hidden rounded-panel bg-stage text-ink"
    >
      <div className="flex h-[38px] flex-none items-center pr-2.5 pl-2 text-tool [:fullscreen>&]:hidden">{top}</div>
      <div className="relative flex min-h-0 flex-1 flex-col">
        <div inert={Boolean(cover)} className="isolate flex min-h-0 flex-1 flex-col">
          <div className="flex min-h-0 flex-1">
            {isPaired && (
              <figure className="mx-2.5 flex min-w-0 flex-1 flex-col">
                <figcaption className={pairLabel}>The original</figcaption>
                <OriginalVideo src={original.src} className="min-h-0 w-full flex-1 object-contain" />
              </figure>
            )}
            <div className="flex min-w-0 flex-1 flex-col">
              {isPaired && <span className={pairLabel}>Yours</span>}
              <FilmRoom
                over={
                  <>
                    <EmptyPreview />
                    {!(original?.isShown && original.isBuilding) && <StageHold />}
                    <QualityToast player={film.player} />
                    {paused ? (
                      <PausedPreview onResume={resume} />
                    ) : failed || silent || ended ? (
                      <FilmFailure words={ended ?? (silent ? NO_ANSWER : 'The film could not be opened.')} />
                    ) : (
                      <LoadingSign player={film.player} />
                    )}
                    <CanvasJobStatus project={film.path} />
                    {over && (
                      <i className="pointer-events-none absolute inset-0 z-5 rounded-[2px] ring-2 ring-accent" />
                    )}
                  </>
                }
              >
                {src && !paused && (
                  <vantora-player
                    player={film.player}
                    src={src}
                    version={version}
                    assets-loading-ui="none"
                    // Not rounded: without a graphics card that leaves steps along the picture’s edges.
                    className="size-full"
                  />
                )}
                {!paused && <PosterCover />}
                {original?.isShown && original.isBuilding && (
                  <OriginalVideo
                    src={original.src}
                    className="pointer-events-none absolute inset-0 size-full rounded-[2px] bg-stage object-contain"
                  />
                )}
                <GuidesLayer />
                {/* Its tools float beyond the picture, and so beyond what covers that. */}
                <div className="contents" style={cover ? { visibility: 'hidden' } : undefined}>
                  <StageOverlay />
                </div>
                <RunMarks />
                <CommentLayer />
                <ReviewerMarks covered={Boolean(cover)} />
                <StagePrompts covered={Boolean(cover)} />
              </FilmRoom>
            </div>
          </div>
          <div
            data-hidden={resting || undefined}
            inert={resting}
            className="min-h-[76px] flex-none px-3.5 pt-2.5 pb-2 transition-opacity duration-150 data-hidden:opacity-0"
          >
            <PreviewScrubber covered={Boolean(cover)} />
            <PreviewBar stage={stage} />
          </div>
        </div>
        {cover}
      </div>
    </ChromeIsland>
  );
}

/**
 * Lies one layer above StageHold (z-4 over z-3), so a failure can be read and tried again even
 * while that holds the stage.
 */
function FilmFailure({ words }: { words: string }) {
  const { picture } = useFilm();
  return (
    <div
      role="alert"
      className="absolute inset-0 z-4 grid place-content-center justify-items-center gap-3 bg-stage px-6 text-read text-ink-2"
    >
      {words}
      <Button kind="line" onClick={() => picture.reload()}>
        Try again
      </Button>
    </div>
  );
}
