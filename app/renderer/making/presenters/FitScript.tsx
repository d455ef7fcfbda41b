/*
 * Sends the script to be rewritten at one of two strengths and passes the result to the owner
 * through `onFit`. Each run has its own id, kept in a ref: that id decides whether an answer still
 * counts, and it is what stops the run on the other side. The buttons follow from state: a running
 * request offers Stop, a script equal to the last rewrite offers the way back, and anything else
 * offers the strengths.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { SmallSpinner } from '@vantora/kit/marks/SmallSpinner.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef, useState } from 'react';
import { failureSentence } from '../../frame/reports.ts';

interface FitScriptProps {
  project: Folder;
  script: string;
  onFit: (script: string) => void;
}

const strengths = [
  { label: 'Smooth the words', strength: 0.3 },
  { label: 'Say it freely', strength: 1 },
];

/** Lets the project's agent put a script into words that are easier to say, and takes them back. */
export function FitScript({ onFit, project, script }: FitScriptProps) {
  const [running, setRunning] = useState<string>();
  const [error, setError] = useState<string>();
  // Holds the script on both sides of the rewrite. Once the script differs from `text`, by an edit
  // or by going back, the strengths return.
  const [fitted, setFitted] = useState<{ before: string; text: string }>();
  // A ref, because `fit` must see after its wait what Stop or a later run has set since.
  const latest = useRef<string>(undefined);
  const written = useRef(script);
  // `void` keeps the assigned string from being returned to React as a cleanup.
  useEffect(() => void (written.current = script), [script]);
  useEffect(
    () => () => {
      // Leaving the view also ends the run, which would otherwise go on with nobody to take its
      // answer.
      if (latest.current) void desktop.avatars.stopFit({ id: latest.current }).catch(() => undefined);
    },
    [],
  );

  async function fit(strength: number) {
    const id = crypto.randomUUID();
    latest.current = id;
    setRunning(id);
    setError(undefined);
    const answer = await desktop.avatars
      .fitDelivery({ projectPath: project, script, strength, id })
      .catch((failure: unknown) => ({ refused: failureSentence(failure) }));
    // After Stop or a newer run, neither the answer nor its error may touch the state.
    if (latest.current !== id) return;
    latest.current = undefined;
    setRunning(undefined);
    if ('refused' in answer) return setError(answer.refused);
    // What was written meanwhile stays.
    if (written.current !== script) return;
    setFitted({ before: script, text: answer.text });
    onFit(answer.text);
  }
  function stop() {
    const id = latest.current;
    latest.current = undefined;
    setRunning(undefined);
    if (id) void desktop.avatars.stopFit({ id }).catch(() => undefined);
  }

  return (
    <div className="flex min-w-0 flex-1 items-center justify-end gap-0.5 text-tool text-ink-2">
      {running ? (
        <>
          <SmallSpinner />
          <span className="mr-auto ml-1 truncate">Rewriting the script</span>
          <Button size="tool" onClick={stop}>
            Stop
          </Button>
        </>
      ) : fitted?.text === script ? (
        <Button size="tool" onClick={() => onFit(fitted.before)}>
          Back to my words
        </Button>
      ) : (
        strengths.map(({ label, strength }) => (
          <Button key={label} size="tool" onClick={() => void fit(strength)}>
            {label}
          </Button>
        ))
      )}
      {error && (
        <span role="alert" className="order-first min-w-0 flex-1 truncate text-failed" title={error}>
          {error}
        </span>
      )}
    </div>
  );
}
