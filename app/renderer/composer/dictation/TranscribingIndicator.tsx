/*
 * Shows a take being turned into text, with its length, a bar of guessed progress and a way to
 * cancel. A half-second clock moves the guess on; the same guess flattens the wave bars, so both
 * tell one story. Nothing here knows when the work is done: the caller takes it away.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { useEffect, useState } from 'react';

interface TranscribingProps {
  /**
   * Milliseconds, as Date.now() gives them.
   */
  since: number;
  /** How long the person has spoken. */
  seconds: number;
  onCancel: () => void;
}

const heights = [0.45, 0.8, 1, 0.7, 0.4];
/**
 * The progress at which the wave is a line, below the 0.95 where the guess stops, so it can get
 * there before the answer comes.
 */
const flatAt = 0.9;

/** A guess, since the service does not tell: most takes are done after two seconds and a tenth of their length. */
const estimate = (elapsed: number, seconds: number) => Math.min(0.95, 1 - Math.exp(-elapsed / (1 + seconds / 20)));

/** What was said is made text. */
export function TranscribingIndicator({ since, seconds, onCancel }: TranscribingProps) {
  // Starts at since, so the first render shows no progress.
  const [now, setNow] = useState(since);
  useEffect(() => {
    const clock = setInterval(() => setNow(Date.now()), 500);
    return () => clearInterval(clock);
  }, []);
  // For 20 seconds of speech the divisor is 2, so after 4 seconds the guess is 1 - e^-2, about
  // 0.86.
  const progress = estimate((now - since) / 1000, seconds);
  const length = filmTime(seconds, 0);
  return (
    <span role="status" className="flex min-w-0 items-center gap-1.5 text-tool text-ink-2">
      <WaveBars flat={Math.min(1, progress / flatAt)} />
      <span title={`Transcribing ${length} of audio`} className="relative min-w-0 truncate pb-0.5">
        <span className="animate-pulse motion-reduce:animate-none">
          Transcribing <span className="figures">{length}</span>
          <span className="@max-[360px]:hidden"> of audio</span>…
        </span>
        <span aria-hidden className="absolute inset-x-0 bottom-0 h-0.5 overflow-hidden rounded-full bg-line">
          <span
            className="block h-full bg-running transition-[width] duration-1000 ease-linear motion-reduce:transition-none"
            style={{ width: `${progress * 100}%` }}
          />
        </span>
      </span>
      <Button size="tool" onClick={onCancel}>
        Cancel
      </Button>
    </span>
  );
}

/** `flat`: 0 for the full wave, 1 for a line. */
function WaveBars({ flat }: { flat: number }) {
  // At flat 1 the tallest bar comes to 1 * 0.15 and the others to less, which the floor of 0.15
  // lifts to the same height.
  return (
    <span aria-hidden className="flex h-4 items-center gap-0.5">
      {heights.map((height, at) => (
        <span
          key={at}
          className="h-full w-0.5 animate-pulse rounded-full bg-ink-3 transition-transform motion-reduce:animate-none motion-reduce:transition-none"
          style={{
            transform: `scaleY(${Math.max(0.15, height * (1 - 0.85 * flat))})`,
            animationDelay: `${at * 160}ms`,
          }}
        />
      ))}
    </span>
  );
}
