/*
 * Starts the saving of a film's style and holds what a form shows of it: whether it is pending,
 * why it was refused and how it ended. The end arrives as the answer to the form's own request, or
 * through `running` when that passes from running to ended for this project. If the form has gone
 * by then, its own request ends in a notice.
 */
import type { StyleProgress } from '@vantora/studio-contracts/styles/savedStyle.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef, useState } from 'react';
import { signInFor } from '../account/signInFor.ts';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { noteError } from '../frame/reports.ts';

export type StyleOutcome = Exclude<StyleProgress, { at: 'running' }>;

const { showNotice } = noticeChannel('styles');

/** Takes a film's style. `running`: what the app tells of it, also where another page has begun it. */
export function useStyleSave(project: Folder, running: StyleProgress | null) {
  const [isPending, setPending] = useState(false);
  const [refusal, setRefusal] = useState('');
  const [outcome, setOutcome] = useState<StyleOutcome | null>(null);
  const isHere = useRef(true);
  useEffect(() => {
    // Set again on each mount, because React's StrictMode runs the cleanup once and then the
    // effect anew with the same ref.
    isHere.current = true;
    return () => void (isHere.current = false);
  }, []);

  const [last, setLast] = useState(running);
  if (running !== last) {
    setLast(running);
    // An end counts only when a run of this project came just before it, so an old one found on
    // opening is not shown as new.
    const hasEnded = last?.at === 'running' && last.projectPath === project;
    if (hasEnded && running && running.at !== 'running') setOutcome(running);
  }

  return {
    isPending,
    refusal,
    outcome,
    edit: () => setOutcome(null),
    async save(name: string, replaceId?: string) {
      // Without a sign-in nothing is touched, not even the last outcome.
      if (isPending || !(await signInFor('save a style'))) return;
      setRefusal('');
      setOutcome(null);
      setPending(true);
      try {
        const ended = await desktop.styles.extract(project, name.trim(), replaceId);
        // Not an end yet, so there is no outcome to set from this answer.
        if (ended.at === 'running') return;
        setOutcome(ended);
        if (!isHere.current) tellElsewhere(ended);
      } catch (failure) {
        console.error('[styles] save refused:', failure);
        setRefusal("The style couldn't be saved. Try again.");
      } finally {
        setPending(false);
      }
    },
    async cancel() {
      await desktop.styles.cancel(project).catch((failure: unknown) => noteError(failure, 'styles'));
    },
  };
}

/** It takes minutes, and the person has gone on to something else. */
function tellElsewhere(ended: StyleOutcome) {
  if (ended.at === 'done') showNotice(`Saved the style ${ended.name}.`);
  else if (ended.at === 'failed') showNotice(`The style ${ended.name} was not saved. ${ended.message}`, 'error');
}
