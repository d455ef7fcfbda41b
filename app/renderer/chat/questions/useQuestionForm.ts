import type { Answers, QuestionItem } from '@vantora/studio-contracts/runs/question.ts';
import { useState } from 'react';
import { create } from 'zustand';
import { failureSentence } from '../../frame/reports.ts';

interface Progress {
  index: number;
  /** The furthest item reached. */
  latest: number;
  answers: Answers;
  /** The answer to the item that is shown, not yet given. */
  draft?: string[] | undefined;
}

const begun: Progress = { index: 0, latest: 0, answers: {} };

/**
 * By question: a look into another film loses nothing. In memory alone, and only while the question is open, since an
 * answer may be a secret.
 */
const useProgress = create<Record<string, Progress>>(() => ({}));

export function forgetProgress(isOver: (key: string) => boolean): void {
  const kept = Object.entries(useProgress.getState());
  if (kept.some(([key]) => isOver(key)))
    useProgress.setState(Object.fromEntries(kept.filter(([key]) => !isOver(key))), true);
}

export type QuestionForm = NonNullable<ReturnType<typeof useQuestionForm>>;

/** One item after the other, sent together. `send` answers whether they were taken; nothing is shown while it is asked. */
export function useQuestionForm(
  key: string,
  items: readonly QuestionItem[],
  send: (answers: Answers) => Promise<boolean>,
) {
  const progress = useProgress((all) => all[key] ?? begun);
  const [state, setState] = useState<'open' | 'sent' | { failed: string }>('open');
  const { answers, draft, index, latest } = progress;
  const item = items[index];
  if (!item || state === 'sent') return null;
  const keep = (change: Partial<Progress>) =>
    useProgress.setState((all) => ({ [key]: { ...(all[key] ?? begun), ...change } }));
  const goTo = (next: number, answer = draft ?? []) =>
    keep({
      index: next,
      latest: Math.max(latest, next),
      draft: undefined,
      answers: answer.length > 0 ? { ...answers, [item.id]: answer } : answers,
    });

  async function finish(all: Answers) {
    keep({ answers: all, draft: undefined });
    setState('sent');
    try {
      if (await send(all)) forgetProgress((one) => one === key);
      else setState({ failed: 'The agent no longer waits for this answer.' });
    } catch (failure) {
      setState({ failed: failureSentence(failure) });
    }
  }

  return {
    item,
    step: { at: index + 1, of: items.length },
    answer: draft ?? answers[item.id] ?? [],
    /** The person is in the middle of it, so the keyboard goes on here. */
    isBegun: latest > 0 || state !== 'open',
    failed: typeof state === 'object' ? state.failed : null,
    onDraft: (answer: string[]) => keep({ draft: answer }),
    onPick(answer: string[]) {
      if (index < items.length - 1) goTo(index + 1, answer);
      else void finish({ ...answers, [item.id]: answer });
    },
    onPrevious: index > 0 ? () => goTo(index - 1) : null,
    onLatest: index < latest ? () => goTo(latest) : null,
  };
}
