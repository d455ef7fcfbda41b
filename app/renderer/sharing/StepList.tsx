/*
 * Lists the steps of a share as a thread, translating each step's state into the mark that RunStep
 * draws. The steps come ready made from the parent, and nothing is kept here.
 */
import { RunStep } from '@vantora/kit/pieces/RunStep.tsx';
import { RunThread } from '@vantora/kit/pieces/RunThread.tsx';
import type { ReactNode } from 'react';
import type { ShareStep } from './shareSteps.ts';

/**
 * Needs an entry for each state a step can have, since the list looks marks up without a fallback.
 */
const marks = { todo: 'todo', doing: 'now', done: 'done', bad: 'failed', wait: 'waiting' } as const;

interface StepListProps {
  label: string;
  /**
   * Position serves as the key, so a step keeps its row while its state changes. A percent of 0
   * shows as 0%, and null shows no figure.
   */
  steps: ShareStep[];
  /** Behind the words that tell where the video is rendered. */
  place?: ReactNode;
}

export function StepList({ label, place, steps }: StepListProps) {
  return (
    <div role="group" aria-label={label} className="mb-2 [--thread-ground:var(--raised)] [&>ol]:before:bottom-9">
      <RunThread>
        {steps.map(({ detail, hasPlace, percent, state, title }, index) => (
          <RunStep
            key={index}
            state={marks[state]}
            time={percent === null ? undefined : `${percent}%`}
            detail={
              detail && (
                <span role={state === 'bad' ? 'alert' : undefined} className={state === 'bad' ? 'text-failed' : ''}>
                  {detail}
                  {hasPlace && place}
                </span>
              )
            }
          >
            {title}
          </RunStep>
        ))}
      </RunThread>
    </div>
  );
}
