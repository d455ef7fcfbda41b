/*
 * Asks a yes or no question inside the panel and runs the parent's action on yes. The action
 * reports failure by rejecting: resolving closes the question, rejecting keeps it open for another
 * try. Both buttons are held back while the action runs.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { NOT_REMOVED } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import { useState, type ReactNode } from 'react';
import { failureSentence } from '../frame/reports.ts';
import { Note } from './Note.tsx';

interface PanelQuestionProps {
  label: string;
  no: string;
  yes: string;
  onYes: () => Promise<unknown>;
  onClose: () => void;
  children: ReactNode;
}

/** Asks inside the panel before something is gone for others; it stays with the reason when that fails. */
export function PanelQuestion({ children, label, no, onClose, onYes, yes }: PanelQuestionProps) {
  const [isBusy, setBusy] = useState(false);
  const [failure, setFailure] = useState<string | null>(null);

  async function go() {
    setBusy(true);
    // Clears the reason of an earlier try, so it does not stand there during the next one.
    setFailure(null);
    try {
      await onYes();
      onClose();
    } catch (problem) {
      const sentence = failureSentence(problem);
      // The NOT_REMOVED sentence is not shown as a failure; the question just stays open.
      if (sentence !== NOT_REMOVED) setFailure(sentence);
    } finally {
      setBusy(false);
    }
  }

  return (
    <section role="group" aria-label={label} className="mb-3 grid gap-2 rounded-control bg-sunk p-2.5">
      <p>{children}</p>
      {failure && <Note tone="failed">{failure}</Note>}
      <span className="flex gap-2">
        <Button size="tool" kind="line" autoFocus disabled={isBusy} onClick={onClose}>
          {no}
        </Button>
        <Button size="tool" kind="danger" busy={isBusy} onClick={() => void go()}>
          {yes}
        </Button>
      </span>
    </section>
  );
}
