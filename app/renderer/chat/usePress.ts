import type { StepAnswer } from '@vantora/studio-contracts/history/historyStep.ts';
import { useRef, useState } from 'react';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { failureSentence } from '../frame/reports.ts';

const tell = (sentence: string) => noticeChannel('chat').showNotice(sentence, 'error');

/** One press at a time. What goes wrong is told in a notice, or to `onFailure`. */
export function usePress(onFailure: (sentence: string) => void = tell) {
  const [busy, setBusy] = useState(false);
  const isUnderWay = useRef(false);
  function press(work: () => Promise<unknown>): void {
    if (isUnderWay.current) return;
    isUnderWay.current = true;
    setBusy(true);
    void work()
      .catch((failure: unknown) => onFailure(failureSentence(failure)))
      .finally(() => {
        isUnderWay.current = false;
        setBusy(false);
      });
  }
  return { busy, press };
}

/** For a move in the history: why it was refused stands beside its button until the next press. */
export function useStepPress() {
  const [refused, setRefused] = useState('');
  const { busy, press } = usePress(setRefused);
  const step = (ask: () => Promise<StepAnswer>) =>
    press(async () => {
      setRefused('');
      const answer = await ask();
      if (!answer.ok) setRefused(answer.reason);
    });
  return { busy, refused, step };
}
