/*
 * Shows one finished recording as a play button with its length, leaving playback to the player it
 * is given.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { PlayPauseIcon } from '@vantora/kit/icons/PlayPauseIcon.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type { useSamplePlayer } from '../../making/useSamplePlayer.ts';
import type { VoiceSample } from './useVoiceSample.ts';

/** One's own recording, to hear it before it is used. */
export function TakeLine({
  sample,
  player: { play, playing },
}: {
  sample: VoiceSample;
  /**
   * The caller owns the player, because it also has to react when playback fails. Only one sample
   * is played through it here, so any defined playing value means this recording.
   */
  player: Pick<ReturnType<typeof useSamplePlayer>, 'play' | 'playing'>;
}) {
  return (
    <div className="flex items-center gap-2.5">
      <IconButton
        size="row"
        label={playing ? 'Stop your recording' : 'Play your recording'}
        className="rounded-full! bg-hover"
        onClick={() => play('sample', sample.address)}
      >
        <PlayPauseIcon playing={playing !== undefined} />
      </IconButton>
      <span className="figures text-read text-ink-2">{filmTime(sample.seconds, 0)} recorded</span>
    </div>
  );
}
