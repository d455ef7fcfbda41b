import { RunStep } from '@vantora/kit/pieces/RunStep.tsx';
import { RunThread } from '@vantora/kit/pieces/RunThread.tsx';
import type { ShareStep } from './shareSteps.ts';

const marks = { todo: 'todo', doing: 'now', done: 'done', bad: 'failed', wait: 'waiting' } as const;

export function StepList({ label, steps }: { label: string; steps: ShareStep[] }) {
  return (
    <div role="group" aria-label={label} className="mb-2 [--thread-ground:var(--raised)] [&>ol]:before:bottom-9">
      <RunThread>
        {steps.map(({ detail, percent, state, title }, place) => (
          <RunStep
            key={place}
            state={marks[state]}
            time={percent === null ? undefined : `${percent}%`}
            detail={
              detail && (
                <span role={state === 'bad' ? 'alert' : undefined} className={state === 'bad' ? 'text-failed' : ''}>
                  {detail}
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
