/*
 * Draws one notice as a row: a mark chosen by tone, the words with their actions below, and a
 * close button if the owner can dismiss it. It keeps no state and has no timer, so whoever renders
 * it decides how long it stays.
 */
import type { ReactNode } from 'react';
import { Icon } from '../icons/Icon.tsx';
import { classNames } from '../classNames.ts';
import { IconButton } from '../controls/IconButton.tsx';
import { Spinner } from '../marks/Spinner.tsx';

type NoticeTone = 'done' | 'info' | 'busy' | 'waiting' | 'failed';

/**
 * The record type makes a new tone fail to compile until it has a mark here. `waiting` and
 * `failed` share one icon and differ in colour alone, so the words have to carry the difference
 * too.
 */
const marks: Record<NoticeTone, ReactNode> = {
  done: <Icon name="check" />,
  info: <Icon name="info" />,
  busy: <Spinner />,
  waiting: <Icon name="warn" className="flex-none text-waiting" />,
  failed: <Icon name="warn" className="flex-none text-failed" />,
};

interface NoticeProps {
  tone?: NoticeTone | undefined;
  /** What happened, then what to do. */
  children: ReactNode;
  /** `TextButton`s. */
  actions?: ReactNode;
  /**
   * Without it there is no close button.
   */
  onDismiss?: (() => void) | undefined;
  className?: string | undefined;
}

/** One notice above the page. Where it stands is its owner's. */
export function Notice({ tone = 'info', children, actions, onDismiss, className }: NoticeProps) {
  // A failure is an `alert`, which screen readers announce at once; the other tones are a
  // `status`, which waits for a pause in speech.
  return (
    <div
      role={tone === 'failed' ? 'alert' : 'status'}
      className={classNames(
        'flex w-[380px] max-w-full items-start gap-2.5 rounded-[12px] bg-raised py-[11px] pr-2.5 pl-[13px] text-read text-ink shadow-pop',
        className,
      )}
    >
      <span className="grid h-[19px] w-4 flex-none place-items-center">{marks[tone]}</span>
      <span className="min-w-0 flex-1 wrap-anywhere">
        {children}
        {actions && <span className="mt-[3px] flex gap-3.5">{actions}</span>}
      </span>
      {onDismiss && (
        <IconButton label="Dismiss" hint={false} size="tool" onClick={onDismiss}>
          <Icon name="close" size={14} />
        </IconButton>
      )}
    </div>
  );
}
