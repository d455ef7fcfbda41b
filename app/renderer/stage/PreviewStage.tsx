import { Button } from '@vantora/kit/controls/Button.tsx';
import { Loader } from '@vantora/kit/marks/Loader.tsx';
import { ChromeIsland } from '@vantora/kit/popups/ChromeIsland.tsx';
import { useEffect, useRef, useState, type ReactNode } from 'react';
import { CommentLayer } from '../comments/CommentLayer.tsx';
import { CompositionPlayer } from '../player/CompositionPlayer.tsx';
import { NO_ANSWER } from '../player/player.ts';
import { QualityToast } from '../player/QualityToast.tsx';
import { useFilm, useFilmState, usePlayer } from '../studio/FilmContext.ts';
import { useFilmAddress } from '../studio/frameToken.ts';
import { EmptyPreview } from './EmptyPreview.tsx';
import { GuidesLayer } from './guides/GuidesLayer.tsx';
import { PausedPreview, usePausedPreview } from './PausedPreview.tsx';
import { PreviewBar } from './PreviewBar.tsx';
import { PreviewScrubber } from './PreviewScrubber.tsx';
import { StageHold } from './StageHold.tsx';
import { StageOverlay } from './StageOverlay.tsx';
import { useRestingControls } from './useRestingControls.ts';
import { useStageDrop } from './useStageDrop.ts';

/** The film in its dark room: the picture, what lies on it, and the controls under it. */
export function PreviewStage({ top }: { top?: ReactNode }) {
  const film = useFilm();
  const stage = useRef<HTMLDivElement>(null);
  const scene = useFilmState((state) => state.scene);
  const { src, failed } = useFilmAddress(film.id, scene?.path);
  const { over, ...drop } = useStageDrop();
  const version = useFilmState((state) => state.version);
  const { width, height } = usePlayer((player) => player.size);
  const waiting = usePlayer(({ at }) => at === 'empty' || at === 'loading');
  const late = useAfter(waiting, 150);
  const buffering = useAfter(
    usePlayer((player) => player.playing && player.waiting),
    500,
  );
  const silent = useSilence();
  const [paused, resume] = usePausedPreview();
  const resting = useRestingControls(stage);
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
      <div className="flex h-[38px] flex-none items-center pr-2.5 pl-2 text-tool">{top}</div>
      <div className="grid min-h-0 flex-1 place-items-center px-2.5 [container-type:size]">
        <div
          className="relative"
          data-film-box
          style={{ width: `min(100cqw, 100cqh * ${width / height})`, aspectRatio: `${width} / ${height}` }}
        >
          {src && !paused && (
            <CompositionPlayer player={film.player} src={src} version={version} className="rounded-[2px]" />
          )}
          <GuidesLayer />
          <EmptyPreview />
          <StageHold />
          <StageOverlay />
          <CommentLayer />
          <QualityToast player={film.player} />
          {paused ? (
            <PausedPreview onResume={resume} />
          ) : failed || silent ? (
            <FilmFailure words={silent ? NO_ANSWER : 'The film could not be opened.'} />
          ) : (
            (late || buffering) && <Opening title={late ? 'Opening the film' : 'Buffering'} />
          )}
          {over && <i className="pointer-events-none absolute inset-0 rounded-[2px] ring-2 ring-accent" />}
        </div>
      </div>
      <div
        data-hidden={resting || undefined}
        inert={resting}
        className="min-h-[76px] flex-none px-3.5 pt-2.5 pb-2 transition-opacity duration-150 data-hidden:opacity-0"
      >
        <PreviewScrubber />
        <PreviewBar stage={stage} />
      </div>
    </ChromeIsland>
  );
}

/**
 * Whether no film is on the screen because its page does not answer. It is asked for twice: a computer at its limits may only
 * have been slow. A changed film that does not answer leaves the one before it there, and the person is told.
 */
function useSilence(): boolean {
  const { player, picture, edits } = useFilm();
  const [times, setTimes] = useState(0);
  useEffect(() => {
    let silent = 0;
    return player.store.subscribe(({ at, failures }, before) => {
      if (!failures.includes(NO_ANSWER) || before.failures.includes(NO_ANSWER)) return;
      if (at !== 'empty')
        return edits.onNotice(`You see the film as it was before the last change. ${NO_ANSWER}`, 'error');
      silent += 1;
      if (silent === 1) picture.reload();
      setTimes(silent);
    });
  }, [player, picture, edits]);
  return usePlayer(({ at }) => at === 'empty') && times > 1;
}

function Opening({ title }: { title: string }) {
  return (
    <div className="pointer-events-none absolute inset-0 grid place-content-center">
      <Loader title={title} />
    </div>
  );
}

function FilmFailure({ words }: { words: string }) {
  const { picture } = useFilm();
  return (
    <div
      role="alert"
      className="absolute inset-0 grid place-content-center justify-items-center gap-3 text-read text-ink-2"
    >
      {words}
      <Button kind="line" onClick={picture.reload}>
        Try again
      </Button>
    </div>
  );
}

/** Whether something has lasted for that long. A short wait shows nothing: a sign that comes and goes is only restless. */
function useAfter(lasts: boolean, milliseconds: number): boolean {
  const [long, setLong] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setLong(lasts), lasts ? milliseconds : 0);
    return () => clearTimeout(timer);
  }, [lasts, milliseconds]);
  return lasts && long;
}
