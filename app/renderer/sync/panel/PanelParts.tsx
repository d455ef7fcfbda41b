/*
 * Small parts from which the sync panels are built: text, notes, and full-width buttons for the
 * next step. The buttons take `actions` so that whatever blocks syncing blocks them as well,
 * without each panel passing it on.
 */
import { Button, type ButtonProps } from '@vantora/kit/controls/Button.tsx';
import { classNames } from '@vantora/kit/classNames.ts';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { IconName } from '@vantora/kit/icons/icons.data.ts';
import type { ReactNode } from 'react';
import type { SyncActions } from './syncActions.ts';

/** What the panel has to say. `quiet`: what is good to know. */
export function Say({ quiet, children }: { quiet?: boolean; children: ReactNode }) {
  // `wrap-anywhere` lets a long name or path break instead of widening the panel.
  return <p className={classNames('mb-3 wrap-anywhere', quiet ? 'text-tool text-ink-3' : 'text-ink-2')}>{children}</p>;
}

/**
 * Its keys are also the permitted tones: `SyncNoteProps` derives its type from them, so a new tone
 * is added here alone.
 */
const noteInk = { plain: 'text-ink-2', amber: 'text-waiting', danger: 'text-failed' };

interface SyncNoteProps {
  tone?: keyof typeof noteInk;
  icon: IconName;
  children: ReactNode;
}

/** A sentence that stands out from the panel's own. */
export function SyncNote({ tone = 'plain', icon, children }: SyncNoteProps) {
  // The `alert` role has a screen reader speak a failure as it appears; other tones are left to be
  // read in turn.
  return (
    <p
      role={tone === 'danger' ? 'alert' : undefined}
      data-sync-note={tone}
      className="mb-3 flex items-start gap-2 wrap-anywhere"
    >
      <Icon name={icon} className={classNames('mt-0.5 flex-none', noteInk[tone])} />
      <span className="min-w-0 flex-1">{children}</span>
    </p>
  );
}

interface StepButtonProps extends ButtonProps {
  actions: Pick<SyncActions, 'blocked'>;
}

/** The next step: one in a panel, as wide as that. */
export function StepButton({ actions, kind = 'go', blocked, className, ...button }: StepButtonProps) {
  // What follows the spread wins over it. A step's own `blocked` goes before the shared one, which
  // `??` takes only for null or undefined.
  return (
    <Button
      data-share-first
      {...button}
      kind={kind}
      blocked={blocked ?? actions.blocked}
      className={classNames('mb-1 h-row w-full', className)}
    />
  );
}

interface UnreadListProps {
  actions: SyncActions;
  sentence: string;
  onRetry: () => Promise<unknown>;
}

/** In the place of a list that could not be read. */
export function UnreadList({ actions, onRetry, sentence }: UnreadListProps) {
  // The promise of `onRetry` is dropped, so the caller shows how the new attempt ends.
  return (
    <>
      <SyncNote tone="danger" icon="warn">
        {sentence}
      </SyncNote>
      <StepButton actions={actions} kind="line" icon={<Icon name="rerun" size={15} />} onClick={() => void onRetry()}>
        Try again
      </StepButton>
    </>
  );
}

export function CheckAgain({ actions }: { actions: SyncActions }) {
  return (
    <StepButton actions={actions} kind="line" icon={<Icon name="rerun" size={15} />} onClick={actions.check}>
      Check again
    </StepButton>
  );
}
