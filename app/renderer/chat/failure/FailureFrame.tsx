import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Spinner } from '@vantora/kit/marks/Spinner.tsx';
import type { ComponentPropsWithRef, ReactNode } from 'react';

interface FailureFrameProps extends Omit<ComponentPropsWithRef<'div'>, 'title'> {
  title?: string | undefined;
  line?: string | undefined;
  /** It waits, it is being mended, or it is over; else it broke. */
  mark?: 'waits' | 'busy' | 'over' | undefined;
  buttons?: ReactNode;
}

/** One shape for every way in which a run ends badly: a mark, what happened, the ways out. */
export function FailureFrame({ buttons, children, line, mark, title, ...rest }: FailureFrameProps) {
  const colour = mark === undefined ? 'text-failed' : mark === 'waits' ? 'text-waiting' : 'text-ink-3';
  return (
    <div
      role="group"
      aria-label={title ?? 'What went wrong'}
      {...rest}
      className="chat-failure @container flex gap-2 not-first:pt-1 not-last:pb-1"
    >
      <span className={`mt-[3px] w-[15px] flex-none ${colour}`}>
        {mark === 'busy' ? <Spinner /> : <Icon name={mark === 'waits' ? 'clock' : 'warn'} size={15} />}
      </span>
      <div className="flex min-w-0 flex-1 flex-col gap-1.5">
        <div role="status" className="break-words select-text">
          {title && <h3 className="font-strong">{title}</h3>}
          {line && <p className={title || mark === 'over' ? 'text-ink-2' : ''}>{line}</p>}
        </div>
        {children}
        {/* A press puts other buttons in the place of these, which the second half of a double click would hit. */}
        <div
          className="flex flex-wrap gap-1.5 empty:hidden"
          onClickCapture={(event) => event.detail > 1 && event.stopPropagation()}
        >
          {buttons}
        </div>
      </div>
    </div>
  );
}
