import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { PlayPauseIcon } from '@vantora/kit/icons/PlayPauseIcon.tsx';
import type { ComponentProps } from 'react';
import type { Voice } from '@vantora/studio-contracts/bridge/areas/voices.ts';

interface HearVoiceProps extends Pick<ComponentProps<typeof IconButton>, 'size'> {
  voice: Voice;
  /** Of `useSamplePlayer`, which plays one at a time. */
  playing: string | undefined;
  play: (id: string, address: string | undefined) => void;
}

/** Plays what a voice sounds like. */
export function HearVoice({
  play,
  playing,
  size = 'control',
  voice: { name, preview_audio_url: sample, voice_id: id },
}: HearVoiceProps) {
  return (
    <IconButton
      size={size}
      label={playing === id ? `Stop ${name}` : `Play ${name}`}
      blocked={sample ? undefined : 'It has no sample to play.'}
      onClick={() => play(id, sample)}
    >
      <PlayPauseIcon playing={playing === id} />
    </IconButton>
  );
}
