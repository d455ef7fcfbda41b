/*
 * Lays out the playback toolbar: comment tools on the left, play button and clock in the middle,
 * viewing controls on the right. The viewing controls are written twice, directly in the bar and
 * in a popover, and the width of the bar's container decides by CSS which way to them is shown.
 * State such as loop and locked comes from the player, so both copies agree.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import type { RefObject } from 'react';
import { useKeyLabel } from '../frame/personKeys.ts';
import { ReviewerNotesToggle } from '../chat/reviews/ReviewerNotes.tsx';
import { PointTools } from '../comments/PointTools.tsx';
import { FilmClock } from '../player/controls/FilmClock.tsx';
import { PlayButton } from '../player/controls/PlayButton.tsx';
import { SpeedMenu } from '../player/controls/SpeedMenu.tsx';
import { useFullscreen } from '../player/controls/useFullscreen.ts';
import { VolumeControl } from '../player/controls/VolumeControl.tsx';
import { useFilm, usePlayer } from '../studio/FilmContext.ts';
import { GraphicsKey } from './GraphicTicks.tsx';

/**
 * `stage` is the element that goes fullscreen, and is only passed through to `Viewing`. The two
 * side columns have equal shares of the width, which keeps the play button centred when one side
 * holds more than the other. The two queries at 26.25rem must stay the same number, or there would
 * be widths with both ways to the controls or with neither.
 */
export function PreviewBar({ stage }: { stage: RefObject<HTMLElement | null> }) {
  const { path, player } = useFilm();
  const keyLabel = useKeyLabel();
  return (
    <div className="@container -mx-1.5 mt-0.5" role="toolbar" aria-label="Playback">
      <div className="grid h-9 grid-cols-[1fr_auto_1fr] items-center">
        <div className="flex items-center gap-0.5">
          <PointTools />
          <ReviewerNotesToggle project={path} />
        </div>
        <div className="flex items-center gap-2">
          <PlayButton player={player} shortcut={keyLabel('playPause')} />
          <FilmClock player={player} />
        </div>
        <div className="flex items-center justify-end gap-0.5">
          <GraphicsKey />
          <div className="contents @max-[26.25rem]:hidden">
            <Viewing stage={stage} />
          </div>
          <Popover
            side="top"
            align="end"
            aria-label="Playback controls"
            className="flex items-center gap-0.5 p-1"
            trigger={
              <IconButton label="More playback controls" className="@min-[26.25rem]:hidden">
                <Icon name="more" />
              </IconButton>
            }
          >
            <Viewing stage={stage} inline />
          </Popover>
        </div>
      </div>
    </div>
  );
}

/**
 * `inline` is set for the copy in the popover and reaches only the volume control.
 */
function Viewing({ stage, inline = false }: { stage: RefObject<HTMLElement | null>; inline?: boolean }) {
  const { player } = useFilm();
  const loop = usePlayer((state) => state.loop);
  // Of the controls here, only the loop button is disabled directly by this; speed and volume are
  // handed the player itself.
  const locked = usePlayer((state) => state.locked);
  const [full, toggleFull] = useFullscreen(stage);
  const keyLabel = useKeyLabel();
  return (
    <>
      <SpeedMenu player={player} />
      <VolumeControl player={player} inline={inline} />
      <IconButton
        label={loop ? 'Disable loop playback' : 'Enable loop playback'}
        on={loop}
        disabled={locked}
        onClick={() => player.setLoop(!loop)}
      >
        <Icon name="loop" />
      </IconButton>
      <IconButton
        label={full ? 'Exit fullscreen' : 'Enter fullscreen'}
        shortcut={keyLabel('fullscreen')}
        on={full}
        data-stage-fullscreen
        onClick={toggleFull}
      >
        <Icon name={full ? 'fullscreenExit' : 'fullscreen'} />
      </IconButton>
    </>
  );
}
