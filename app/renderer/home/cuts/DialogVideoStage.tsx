/*
 * Plays the clip in the dialog, with its controls and whatever the dialog lays over it. The video
 * element is the source of truth: buttons act on it, and its play and pause events write the state
 * back to the player. When the metadata has arrived, the element is handed to the player, sent to
 * the start of the moment, and onReady is called, in this order.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { PlayPauseIcon } from '@vantora/kit/icons/PlayPauseIcon.tsx';
import { useRef, useState, type ReactNode } from 'react';
import type { CutPlayer } from './useCutPlayer.ts';

interface DialogVideoStageProps {
  clip: string | null;
  still: string | null;
  player: CutPlayer;
  /**
   * Milliseconds, unlike the cuts, which are in seconds.
   */
  startMs: number;
  onReady: () => void;
  /** Over the video. */
  children: ReactNode;
}

/**
 * Used with and without a clip, so the dialog keeps its shape when there is nothing to play.
 */
const box =
  'relative mx-auto aspect-video w-full max-h-[max(120px,100vh-419px)] overflow-hidden rounded-panel bg-stage';
const overlaid = 'rounded-full! bg-scrim-film text-film!';

export function DialogVideoStage({ children, clip, onReady, player, startMs, still }: DialogVideoStageProps) {
  const video = useRef<HTMLVideoElement>(null);
  // Browsers let a video start by itself when it is muted; with sound they may refuse.
  const [muted, setMuted] = useState(true);
  const { playing, ready, setPlaying } = player;
  function toggle() {
    const { current } = video;
    // Asks the element and not the playing state, which follows only with the event. A refused
    // play is logged and the button stays as it was.
    if (current!.paused) current!.play().catch((failure: unknown) => console.warn('[video] did not play:', failure));
    else current!.pause();
  }
  // Must come after the hooks, which have to run in every render.
  if (!clip)
    return (
      <div className={`${box} grid place-items-center`}>
        <p role="status" className="text-film">
          This video has no playable file.
        </p>
      </div>
    );
  return (
    <div className={box}>
      <video
        ref={video}
        src={clip}
        poster={still ?? undefined}
        muted={muted}
        autoPlay
        playsInline
        onClick={toggle}
        onPlay={() => setPlaying(true)}
        onPause={() => setPlaying(false)}
        onLoadedMetadata={({ currentTarget }) => {
          // Goes first, because onReady moves the cut through the player, which needs its video by
          // then.
          ready(currentTarget);
          // 12500 becomes 12.5 seconds.
          currentTarget.currentTime = startMs / 1000;
          onReady();
        }}
        className="size-full object-contain"
      />
      <span className="absolute bottom-2.5 left-2.5 flex gap-1.5">
        <IconButton label={playing ? 'Pause' : 'Play'} className={overlaid} onClick={toggle}>
          <PlayPauseIcon playing={playing} />
        </IconButton>
        <IconButton label={muted ? 'Sound on' : 'Mute'} className={overlaid} onClick={() => setMuted(!muted)}>
          <Icon name={muted ? 'volumeMuted' : 'volumeOn'} />
        </IconButton>
      </span>
      {children}
    </div>
  );
}

/**
 * The dialog works out the limits. With no block picked, index -1, previous is off and next leads
 * to the first block.
 */
interface StageArrowsProps {
  onPrev: () => void;
  onNext: () => void;
  canPrev: boolean;
  canNext: boolean;
}

export function StageArrows({ canNext, canPrev, onNext, onPrev }: StageArrowsProps) {
  return (
    <span className="absolute right-2.5 bottom-2.5 flex gap-1.5">
      <IconButton label="Previous block" disabled={!canPrev} className={overlaid} onClick={onPrev}>
        <Icon name="chevronLeft" />
      </IconButton>
      <IconButton label="Next block" disabled={!canNext} className={overlaid} onClick={onNext}>
        <Icon name="chevronRight" />
      </IconButton>
    </span>
  );
}
