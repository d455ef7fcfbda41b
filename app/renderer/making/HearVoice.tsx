/*
 * Draws the button that plays or stops one voice's sample and turns into a warning when that
 * fails. It holds no state: the player passed in does, and a list of voices can share one.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { PlayPauseIcon } from '@vantora/kit/icons/PlayPauseIcon.tsx';
import type { ComponentProps } from 'react';
import type { Voice } from '@vantora/studio-contracts/bridge/areas/voices.ts';
import type { useSamplePlayer } from './useSamplePlayer.ts';

const notPlayed = "Couldn't play sample. Try again.";

interface HearVoiceProps extends Pick<ComponentProps<typeof IconButton>, 'size'> {
  voice: Voice;
  /** It plays one at a time. */
  player: ReturnType<typeof useSamplePlayer>;
}

/** Plays what a voice sounds like. */
export function HearVoice({
  player: { failed, loading, play, playing },
  size = 'control',
  voice: { name, preview_audio_url: sample, voice_id: id },
}: HearVoiceProps) {
  // The player names voices by id instead of keeping a flag, so a failure marks this voice's
  // button and leaves its neighbours unchanged. Pressing the marked button calls play again with
  // the same sample.
  const hasFailed = failed === id;
  return (
    <>
      <IconButton
        size={size}
        label={playing === id ? `Stop preview ${name}` : `Preview ${name}`}
        hint={hasFailed ? notPlayed : undefined}
        aria-busy={loading === id}
        blocked={sample ? undefined : 'It has no sample to play.'}
        className={hasFailed ? 'text-failed' : undefined}
        onClick={() => play(id, sample)}
      >
        {hasFailed ? <Icon name="warn" /> : <PlayPauseIcon playing={playing === id} />}
      </IconButton>
      {hasFailed && (
        <span role="alert" className="sr-only">
          {notPlayed}
        </span>
      )}
    </>
  );
}
