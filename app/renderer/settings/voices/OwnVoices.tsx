/*
 * Lists the person's private voices and reads the list again while one of them is still being
 * made. Every new read, whether by the timer, by "Try again" or after adding a key, goes through
 * one counter that the reading effect depends on. The rows hold no state; which sample plays is
 * known to the list alone.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { PlayPauseIcon } from '@vantora/kit/icons/PlayPauseIcon.tsx';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import { EmptyPlace } from '@vantora/kit/pieces/EmptyPlace.tsx';
import type { Voice } from '@vantora/studio-contracts/bridge/areas/voices.ts';
import { useEffect, useState } from 'react';
import { openKeyAsk } from '../../frame/keyAsk.ts';
import { failureSentence } from '../../frame/reports.ts';
import { useSamplePlayer } from '../../making/useSamplePlayer.ts';

type Answer = Awaited<ReturnType<typeof desktop.voices.list>>;

/** Voices that are being made are looked at again. */
const pauseMs = 4_000;

/** The person's own voices. One sample plays at a time. */
export function OwnVoices() {
  // Undefined only until the first answer. Later reads leave the old list in place until the new
  // one arrives, so it does not flicker.
  const [answer, setAnswer] = useState<Answer>();
  const [turn, setTurn] = useState(0);
  const { play, playing } = useSamplePlayer();
  const isMaking = answer?.at === 'ready' && answer.value.some(({ status }) => status === 'PENDING');
  useEffect(() => {
    // Belongs to one read: when the turn changes or the list goes away, a late answer is dropped
    // and cannot replace a newer one.
    let isHere = true;
    desktop.voices.list({ type: 'private' }).then(
      (read) => isHere && setAnswer(read),
      (failure: unknown) => isHere && setAnswer({ at: 'refused', message: failureSentence(failure) }),
    );
    return () => void (isHere = false);
  }, [turn]);
  // `turn` is a dependency because `isMaking` stays true from one read to the next; without it the
  // timer would be set only once. The looking ends when no voice is pending, and also after a
  // refusal, which has no list to look through.
  useEffect(() => {
    if (!isMaking) return;
    const timer = setTimeout(() => setTurn(turn + 1), pauseMs);
    return () => clearTimeout(timer);
  }, [isMaking, turn]);

  if (!answer) return <p className="animate-late py-3 text-ink-2">Reading your voices…</p>;
  // Thrown failures were given this same shape above, so there is one place for both. They carry
  // no `need` and offer only another try, while a refusal for want of a key also offers to add one
  // and passes on a `then` that reads the list again.
  if (answer.at === 'refused') {
    return (
      <div className="flex items-center gap-3 border-t border-line py-[13px]">
        <p role="alert" className="flex-1 text-ink-2">
          {answer.message}
        </p>
        {answer.need === 'key' && (
          <Button kind="line" onClick={() => openKeyAsk({ from: 'voices', then: () => setTurn(turn + 1) })}>
            Add your key
          </Button>
        )}
        <Button onClick={() => setTurn(turn + 1)}>Try again</Button>
      </div>
    );
  }
  if (answer.value.length === 0) {
    return (
      <EmptyPlace title="No voices yet">Read aloud for half a minute, and your films can speak as you do.</EmptyPlace>
    );
  }
  return (
    <ul aria-label="Your voices" data-voices="own">
      {answer.value.map((voice) => (
        <VoiceRow
          key={voice.voice_id}
          voice={voice}
          isPlaying={playing === voice.voice_id}
          onPlay={() => play(voice.voice_id, voice.preview_audio_url)}
        />
      ))}
    </ul>
  );
}

/**
 * A voice without a sample keeps its button, but blocked with the reason. A status other than
 * pending or failed adds no words, so a finished voice shows just its name.
 */
function VoiceRow({ isPlaying, onPlay, voice }: { voice: Voice; isPlaying: boolean; onPlay: () => void }) {
  const { name, preview_audio_url: sample, status } = voice;
  return (
    <li data-voice={voice.voice_id} className="flex h-[50px] items-center gap-3 text-read">
      <IconButton
        size="row"
        label={isPlaying ? `Stop ${name}` : `Play ${name}`}
        blocked={sample ? undefined : 'It has no sample to play.'}
        className="rounded-full! bg-hover"
        onClick={onPlay}
      >
        <PlayPauseIcon playing={isPlaying} />
      </IconButton>
      <b title={name} className="min-w-0 flex-1 truncate font-strong">
        {name}
      </b>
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
