import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Slider } from '@vantora/kit/controls/Slider.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { PlayPauseIcon } from '@vantora/kit/icons/PlayPauseIcon.tsx';
import { VolumeIcon } from '@vantora/kit/icons/VolumeIcon.tsx';
import { showCombo } from '@vantora/kit/keys/showCombo.ts';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuRadioGroup } from '@vantora/kit/popups/MenuRadioGroup.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import { useEffect, useRef, type RefObject } from 'react';
import { PointTools } from '../comments/PointTools.tsx';
import { useFilm, usePlayer } from '../studio/FilmContext.ts';
import { togglePlay } from './togglePlay.ts';
import { useFullscreen } from './useFullscreen.ts';

const speeds = [0.25, 0.5, 0.75, 1, 1.25, 1.5, 2];

export function PreviewBar({ stage }: { stage: RefObject<HTMLElement | null> }) {
  const { player } = useFilm();
  const playing = usePlayer((state) => state.playing);
  const duration = usePlayer((state) => state.duration);
  return (
    <div className="@container -mx-1.5 mt-0.5" role="toolbar" aria-label="Playback">
      <div className="grid h-9 grid-cols-[1fr_auto_1fr] items-center">
        <PointTools />
        <div className="flex items-center gap-2">
          <IconButton
            size="row"
            label={playing ? 'Pause' : 'Play'}
            shortcut={showCombo('Space')}
            disabled={duration === 0}
            onClick={() => togglePlay(player)}
            className="rounded-full text-ink"
          >
            <PlayPauseIcon playing={playing} />
          </IconButton>
          <Clock />
        </div>
        <div className="flex items-center justify-end gap-0.5 @max-[26.25rem]:hidden">
          <Viewing stage={stage} />
        </div>
        <div className="hidden justify-end @max-[26.25rem]:flex">
          <Popover
            side="top"
            align="end"
            aria-label="Playback controls"
            className="flex items-center gap-0.5 p-1"
            trigger={
              <IconButton label="More playback controls">
                <Icon name="more" />
              </IconButton>
            }
          >
            <Viewing stage={stage} />
          </Popover>
        </div>
      </div>
    </div>
  );
}

/** Written with every frame, past React. */
function Clock() {
  const { player } = useFilm();
  const duration = usePlayer((state) => state.duration);
  const now = useRef<HTMLElement>(null);
  useEffect(
    () =>
      player.playhead.follow((time) => {
        now.current!.textContent = filmTime(time);
      }),
    [player],
  );
  return (
    <span className="figures min-w-[92px] text-read">
      <b ref={now} className="font-strong" />{' '}
      <span className="text-ink-3 @max-[19.5rem]:hidden">/ {filmTime(duration, 0)}</span>
    </span>
  );
}

function Viewing({ stage }: { stage: RefObject<HTMLElement | null> }) {
  const { player } = useFilm();
  const rate = usePlayer((state) => state.rate);
  const loop = usePlayer((state) => state.loop);
  const [full, toggleFull] = useFullscreen(stage);
  return (
    <>
      <DropdownMenu
        side="top"
        align="end"
        aria-label="Playback speed options"
        className="min-w-[96px]"
        trigger={
          <button
            type="button"
            aria-label="Playback speed"
            className="figures h-control rounded-control px-2 text-tool text-ink-2 transition-colors hover:bg-hover hover:text-ink active:bg-press"
          >
            {rate}×
          </button>
        }
      >
        <MenuRadioGroup
          value={String(rate)}
          onChange={(value) => player.setRate(Number(value))}
          options={speeds.map((speed) => ({ value: String(speed), label: `${speed}×` }))}
        />
      </DropdownMenu>
      <Volume />
      <IconButton
        label={loop ? 'Disable loop playback' : 'Enable loop playback'}
        on={loop}
        onClick={() => player.setLoop(!loop)}
      >
        <Icon name="loop" />
      </IconButton>
      <IconButton
        label={full ? 'Exit fullscreen' : 'Enter fullscreen'}
        shortcut={showCombo('f')}
        on={full}
        data-stage-fullscreen
        onClick={toggleFull}
      >
        <Icon name={full ? 'fullscreenExit' : 'fullscreen'} />
      </IconButton>
    </>
  );
}

function Volume() {
  const { player } = useFilm();
  const volume = usePlayer((state) => state.volume);
  const muted = usePlayer((state) => state.muted || state.silenced);
  const silent = muted || volume === 0;
  const shown = silent ? 0 : Math.round(volume * 100);

  function toggle() {
    if (silent && volume === 0) player.setVolume(1);
    player.setMuted(!silent);
  }
  function set(level: number) {
    player.setVolume(level / 100);
    if (muted && level > 0) player.setMuted(false);
  }

  return (
    <Popover
      side="top"
      aria-label="Volume"
      className="flex w-44 items-center gap-2 px-2 py-1.5"
      trigger={
        <IconButton label="Volume" data-silent={silent || undefined}>
          <VolumeIcon muted={silent} volume={volume} />
        </IconButton>
      }
    >
      <IconButton label={silent ? 'Unmute audio' : 'Mute audio'} on={silent} onClick={toggle}>
        <VolumeIcon muted={silent} volume={volume} />
      </IconButton>
      <Slider label="Preview volume" value={shown} min={0} max={100} onPreview={set} onCommit={set} />
      <span className="figures w-8 text-right text-ink-3">{shown}%</span>
    </Popover>
  );
}
