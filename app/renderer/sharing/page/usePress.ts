import { useState } from 'react';
import { failureSentence } from '../../frame/reports.ts';

/** A press that takes its time, and says how it went wrong until the next one. */
export function usePress(work: () => Promise<unknown>) {
  const [isWorking, setWorking] = useState(false);
  const [failure, setFailure] = useState<string | null>(null);
  async function press() {
    setWorking(true);
    setFailure(null);
    try {
      await work();
    } catch (problem) {
      setFailure(failureSentence(problem));
    } finally {
      setWorking(false);
    }
  }
  return { failure, isWorking, press: () => void press() };
}
