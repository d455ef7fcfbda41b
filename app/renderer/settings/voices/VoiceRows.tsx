/*
 * Lists voices with a preview button each, and with a microphone button where something can be
 * spoken in them. One sample player serves the whole list, and every row learns whether it is the
 * one playing, loading or failed by comparing its voice id with the player's. The row itself keeps
 * no state, so what it shows follows from the voice and those flags.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { PlayPauseIcon } from '@vantora/kit/icons/PlayPauseIcon.tsx';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import type { Voice } from '@vantora/studio-contracts/bridge/areas/voices.ts';
import { useSamplePlayer } from '../../making/useSamplePlayer.ts';

/** Voices to listen to. `onSpeak`: something can be said with them. */
export function VoiceRows({
  label,
  onSpeak,
  voices,
}: {
  label: string;
  voices: readonly Voice[];
  /**
   * Left out, no row gets a microphone button.
   */
  onSpeak?: ((voice: Voice) => void) | undefined;
}) {
  // Sharing one player means the rows need no word with each other: when playing moves to another
  // id, the former row falls back to its play icon on the same render.
  const { failed, loading, play, playing } = useSamplePlayer();
  return (
    <ul aria-label={label}>
      {voices.map((voice) => (
        <VoiceRow
          key={voice.voice_id}
          voice={voice}
          isPlaying={playing === voice.voice_id}
          isLoading={loading === voice.voice_id}
          hasFailed={failed === voice.voice_id}
          onPlay={() => play(voice.voice_id, voice.preview_audio_url)}
          onSpeak={onSpeak && (() => onSpeak(voice))}
        />
      ))}
    </ul>
  );
}

/**
 * Only the first letter changes, so "en-US" becomes "En-US", and an empty word stays empty.
 */
const capital = (word: string) => word.charAt(0).toUpperCase() + word.slice(1);

interface VoiceRowProps {
  voice: Voice;
  isPlaying: boolean;
  isLoading: boolean;
  hasFailed: boolean;
  onPlay: () => void;
  onSpeak: (() => void) | undefined;
}

function VoiceRow({ hasFailed, isLoading, isPlaying, onPlay, onSpeak, voice }: VoiceRowProps) {
  // A voice without a status counts as active, so it can be spoken with. PENDING and FAILED each
  // show their own words and hide the microphone button. Without a preview address the play button
  // is blocked and says why.
  const { gender, language, name, preview_audio_url: sample, status } = voice;
  // Facts that are not strings are dropped before they are joined: with gender "female" and no
  // language, the line reads "Female" without a stray dot. With neither, the line is left out.
  const facts = [gender, language].filter((fact) => typeof fact === 'string').map(capital);
  return (
    <li data-voice={voice.voice_id} className="flex h-[50px] items-center gap-3 text-read">
      <IconButton
        size="row"
        label={isPlaying ? `Stop preview ${name}` : `Preview ${name}`}
        hint={false}
        title={isPlaying ? 'Stop' : sample && 'Play a sample. It uses no API credits.'}
        blocked={sample ? undefined : 'It has no sample to play.'}
        aria-pressed={isPlaying}
        aria-busy={isPlaying && isLoading}
        className={`rounded-full! ${isPlaying ? 'bg-accent-soft text-accent-ink!' : 'bg-hover'}`}
        onClick={onPlay}
      >
        <PlayPauseIcon playing={isPlaying} />
      </IconButton>
      <span className="grid min-w-0 flex-1">
        <b title={name} className="truncate font-strong">
          {name}
        </b>
        {facts.length > 0 && <span className="truncate text-tool text-ink-2">{facts.join(' · ')}</span>}
      </span>
      {hasFailed && (
        <span role="alert" className="text-failed">
          Couldn't play sample. Try again.
        </span>
      )}
      {onSpeak && (status ?? 'ACTIVE') === 'ACTIVE' && (
        <IconButton size="row" label={`Speak a recording as ${name}`} onClick={onSpeak}>
          <Icon name="microphone" />
        </IconButton>
      )}
      {status === 'PENDING' && (
        <span className="flex items-center gap-2 text-ink-2">
          <LiveDiamond />
          Ready in a moment
        </span>
      )}
      {status === 'FAILED' && <span className="text-failed">It could not be made</span>}
    </li>
  );
}
