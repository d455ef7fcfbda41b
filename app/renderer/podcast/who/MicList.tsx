/*
 * Lists the microphones and plays a sample of one at a time. `useMicHearing` owns the audio
 * element and the state of the mic being heard; `MicList` turns that state into the label, the
 * mark and the message on the matching row. Samples load asynchronously, so every start and stop
 * raises a counter, and an answer that comes back under an older count is ignored.
 */
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import type { Seat } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef, useState } from 'react';

interface Hearing {
  seat: Seat;
  at: 'finding' | 'playing' | 'silent';
}

/** Says by ear which microphone is whose. One at a time. */
function useMicHearing(project: Folder) {
  const [hearing, setHearing] = useState<Hearing | null>(null);
  const sound = useRef<HTMLAudioElement>(null);
  // Number of the current attempt. If mic 0 starts as attempt 1 and mic 1 then as attempt 2, the
  // late sample for mic 0 still holds 1 and is dropped.
  const latest = useRef(0);
  // Raising the counter comes first, so that a pending sample or a rejected `play()` can no longer
  // change what is shown.
  const stop = () => {
    latest.current += 1;
    sound.current?.pause();
    sound.current = null;
    setHearing(null);
  };
  // Cleanup pauses the sound and outdates a sample still on its way, which would otherwise start
  // playing after the list is gone. A failed warm-up is ignored, since `hear` asks for the sample
  // itself.
  useEffect(() => {
    desktop.podcast.warmMics(project).catch(() => undefined);
    return () => {
      latest.current += 1;
      sound.current?.pause();
    };
  }, [project]);

  async function hear(seat: Seat) {
    stop();
    // Has to be read after `stop()`, which raises the counter; read before it, this attempt would
    // count as outdated at once.
    const own = latest.current;
    const show = (at: Hearing['at']) => own === latest.current && setHearing({ seat, at });
    show('finding');
    try {
      const sample = await desktop.podcast.micSample(project, seat);
      // Another mic was chosen, or the list closed, while the sample was loading.
      if (own !== latest.current) return;
      if (!sample) throw new Error('There is no sample.');
      const player = new Audio(sample);
      sound.current = player;
      player.onended = () => own === latest.current && stop();
      player.onerror = () => show('silent');
      // `play()` can reject, for instance when it is paused before it starts. The catch then
      // reports silence, but `show` lets that through only for the current attempt.
      await player.play();
      show('playing');
    } catch {
      show('silent');
    }
  }
  return { hearing, hear, stop };
}

export function MicList({ names, project }: { project: Folder; names: readonly string[] }) {
  const { hear, hearing, stop } = useMicHearing(project);
  return (
    <ul aria-label="Microphones" className="mb-1">
      {names.map((name, seat) => {
        // Only the row of the heard seat gets a state; the others stay at "Hear it".
        const at = hearing?.seat === seat ? hearing.at : undefined;
        return (
          <li key={seat} data-podcast-hear-mic={seat} className="flex min-h-row items-center gap-3">
            <span className="flex-none text-ink-3">Mic {seat + 1}</span>
            <span className="min-w-0 flex-1">
              <span className="flex items-center gap-2.5 truncate">
                {name}
                {at === 'playing' && <LiveDiamond />}
              </span>
              {at === 'silent' && (
                <span role="alert" className="block text-failed">
                  No sound to play for this mic.
                </span>
              )}
            </span>
            <TextButton
              disabled={at === 'finding'}
              aria-label={at === 'playing' ? `Stop mic ${seat + 1}` : `Hear mic ${seat + 1}`}
              onClick={() => (at === 'playing' ? stop() : void hear(seat))}
            >
              {at === 'finding' ? 'Finding a clear stretch…' : at === 'playing' ? 'Stop' : 'Hear it'}
            </TextButton>
          </li>
        );
      })}
    </ul>
  );
}
