/*
 * Asks for drafted words and puts them into the form with applyDraft. Two things are tracked
 * apart: the attempt number tells whether this button still wants the answer, and the shared list
 * of paths tells whether a call is still running. So stopping or leaving the panel drops the
 * answer at once, yet a new draft for the same project has to wait until the old call settles.
 */
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { isPublishFailure, type PublishFailure } from '@vantora/studio-contracts/publish/publishRecords.ts';
import { useEffect, useRef, useState } from 'react';
import { create } from 'zustand';
import { applyDraft } from '../publishStore.ts';

/** Drafts that nobody waits for any more; the service does one at a time for a project. */
const useUnfinished = create<{ paths: readonly string[] }>(() => ({ paths: [] }));
const without =
  (path: string) =>
  ({ paths }: { paths: readonly string[] }) => ({
    paths: paths.filter((one) => one !== path),
  });
const neverHere = new Set(['feature_disabled', 'feature_unavailable']);

/** Has the words for YouTube written from what is said in the film. */
export function DraftButton({ path }: { path: string }) {
  const [at, setAt] = useState<'idle' | 'drafting' | 'failed' | 'hidden'>('idle');
  const [problem, setProblem] = useState('');
  const attempt = useRef(0);
  // Read from the shared store, so that a button mounted anew still sees a draft begun before it.
  const isBusy = useUnfinished(({ paths }) => paths.includes(path));
  useEffect(
    () => () => {
      // After unmounting no running attempt matches any more, and a late answer can't overwrite
      // the form.
      attempt.current++;
    },
    [],
  );

  async function draft() {
    const mine = ++attempt.current;
    setAt('drafting');
    // The path is taken out again in finally, before the attempt is compared, so a stopped draft
    // frees the button too.
    useUnfinished.setState(({ paths }) => ({ paths: [...paths, path] }));
    const answer = await desktop.publish
      .draftDetails(path)
      .catch((): PublishFailure => ({ error_code: 'request_failed', status: 400 }))
      .finally(() => useUnfinished.setState(without(path)));
    if (attempt.current !== mine) return;
    if (!isPublishFailure(answer)) {
      applyDraft(path, answer);
      return setAt('idle');
    }
    // Stays hidden until the button is mounted again, since nothing leads out of this state.
    if (neverHere.has(answer.error_code)) return setAt('hidden');
    setProblem(
      answer.error_code === 'no_words' ? 'Nothing is said in this film.' : 'Couldn’t write a draft. Try again.',
    );
    setAt('failed');
  }
  if (at === 'hidden') return null;
  if (at === 'drafting')
    return (
      <span role="status">
        Drafting…{' '}
        <TextButton
          onClick={() => {
            attempt.current++;
            setAt('idle');
          }}
        >
          Stop
        </TextButton>
      </span>
    );
  return (
    <span className="text-right">
      <TextButton disabled={isBusy} onClick={() => void draft()}>
        Draft with AI
      </TextButton>
      {isBusy && <span className="block text-micro text-ink-3">Finishing the last draft…</span>}
      {at === 'failed' && (
        <span role="status" className="block text-micro text-failed">
          {problem}
        </span>
      )}
    </span>
  );
}
