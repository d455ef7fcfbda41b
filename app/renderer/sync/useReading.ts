import { useEffect, useState } from 'react';
import { failureSentence } from '../frame/reports.ts';

type Reading<Answer> = { at: 'loading' } | { at: 'failed'; sentence: string } | { at: 'ready'; answer: Answer };

const settled = <Answer>(read: () => Promise<Answer>) =>
  read().then(
    (answer): Reading<Answer> => ({ at: 'ready', answer }),
    (failure: unknown): Reading<Answer> => ({ at: 'failed', sentence: failureSentence(failure) }),
  );

/** Reads once, and again when asked to; what has been read stays in view meanwhile. `read` has to stay the same. */
export function useReading<Answer>(read: () => Promise<Answer>) {
  const [reading, setReading] = useState<Reading<Answer>>({ at: 'loading' });
  useEffect(() => {
    let isOver = false;
    void settled(read).then((next) => isOver || setReading(next));
    return () => {
      isOver = true;
    };
  }, [read]);
  async function again() {
    setReading((now) => (now.at === 'ready' ? now : { at: 'loading' }));
    const next = await settled(read);
    setReading(next);
    return next.at === 'ready' ? next.answer : undefined;
  }
  return { reading, again };
}
