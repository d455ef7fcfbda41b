/*
 * Records one take from the microphone and keeps it as a sample with bytes, length and a playable
 * address. The phase goes from idle through asking to recording and back, and stop is reached by
 * the button, by the time limit or by a lost microphone. Two refs guard the asynchronous steps:
 * take holds the open recording, and latest numbers the attempts so that late results of an older
 * one are ignored.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { type MicrophoneTake, recordMicrophone } from '../../composer/dictation/recordMicrophone.ts';

export interface VoiceSample {
  bytes: Uint8Array;
  seconds: number;
  /** An address for the player; it ends with the sample. */
  address: string;
}

/** What a voice needs, and all that is used of a recording. */
export const enoughSeconds = 30;
export const mostSeconds = 180;

const notOpened = 'The microphone could not be opened. Allow it for Vantora, then try again.';
const notRecorded = 'Nothing was recorded. Try again.';

/** One take of the person's voice at a time. */
export function useVoiceSample() {
  const [phase, setPhase] = useState<'idle' | 'asking' | 'recording'>('idle');
  const [seconds, setSeconds] = useState(0);
  const [sample, setSample] = useState<VoiceSample>();
  const [error, setError] = useState<string>();
  /** What ends later than its end is dropped. */
  const latest = useRef(0);
  // Set only while a recording is open. Whoever ends it takes it out first.
  const take = useRef<MicrophoneTake>(undefined);

  useEffect(() => {
    // Runs when the sample is replaced or cleared and on unmount; without it the browser would
    // keep the blob in memory.
    if (sample) return () => URL.revokeObjectURL(sample.address);
  }, [sample]);
  useEffect(
    () => () => {
      // Raising the number makes a pending start or stop give up when it resumes, and an open
      // microphone is let go.
      latest.current += 1;
      take.current?.drop();
      take.current = undefined;
    },
    [],
  );

  const stop = useCallback(async () => {
    const ended = take.current;
    // Emptied before the wait, so a second stop from the clock or the button finds nothing and
    // returns.
    take.current = undefined;
    if (!ended) return;
    const mine = latest.current;
    const kept = await ended.finish().catch(() => undefined);
    if (mine !== latest.current) return;
    setPhase('idle');
    if (!kept || kept.bytes.length === 0) return setError(notRecorded);
    const address = URL.createObjectURL(new Blob([kept.bytes as Uint8Array<ArrayBuffer>]));
    setSample({ ...kept, address });
  }, []);

  useEffect(() => {
    if (phase !== 'recording') return;
    const since = Date.now();
    const clock = setInterval(() => {
      // Measured from the start and not by counting ticks, so late ticks add no error.
      const now = (Date.now() - since) / 1000;
      setSeconds(Math.min(now, mostSeconds));
      // At 180 seconds the take is ended and kept, not thrown away.
      if (now >= mostSeconds) void stop();
    }, 250);
    return () => clearInterval(clock);
  }, [phase, stop]);

  const level = useCallback(() => take.current?.level() ?? 0, []);
  const reject = () => setSample(undefined);

  async function start() {
    const mine = (latest.current += 1);
    setPhase('asking');
    setError(undefined);
    setSeconds(0);
    reject();
    try {
      const opened = await recordMicrophone();
      // The microphone may open after the component is gone or another start was made; it is then
      // dropped at once.
      if (mine !== latest.current) return opened.drop();
      take.current = opened;
      setPhase('recording');
      // A microphone that is unplugged ends the take: what it heard is kept.
      void opened.ended.then(() => {
        // After an ordinary stop the ref is already empty, or holds a newer take that must not be
        // ended.
        if (take.current === opened) return stop();
      });
    } catch {
      if (mine !== latest.current) return;
      setPhase('idle');
      setError(notOpened);
    }
  }
  return { phase, seconds, level, sample, error, start, stop, reject };
}
