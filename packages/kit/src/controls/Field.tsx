/*
 * Puts an input, with its icon, suffix and spinner, into a styled box and leaves the name and the
 * words below to FieldFrame. The two are tied by one id: the label points to it, and the input's
 * description points to the same id with "-words" added.
 */
import { useId, type ComponentPropsWithRef, type ReactNode } from 'react';
import { classNames } from '../classNames.ts';
import { Spinner } from '../marks/Spinner.tsx';
import type { PreviewState } from '../previewState.ts';
import { FieldFrame, type FieldWords } from './FieldFrame.tsx';
import { fieldBox, fieldFocus, type FieldSize } from './fieldLook.ts';

/**
 * `className` goes to the outer frame, not to the input.
 */
interface FieldProps extends Omit<ComponentPropsWithRef<'input'>, 'size' | 'style'>, FieldWords, PreviewState {
  size?: FieldSize | undefined;
  icon?: ReactNode;
  /** A unit or a small control after the text. */
  suffix?: ReactNode;
  /**
   * Shows the spinner and sets aria-busy, but the input stays editable.
   */
  busy?: boolean | undefined;
}

/** One line of text. What was typed stays when it is refused; `error` says what to do. */
export function Field({
  label,
  hint,
  error,
  size = 'control',
  icon,
  suffix,
  busy,
  disabled,
  className,
  id,
  'data-preview-state': previewState,
  ...input
}: FieldProps) {
  // Called even when an `id` is given, since hooks must run on each render.
  const ownId = useId();
  const inputId = id ?? ownId;
  // Disabled wins over an error in the look of the box, though the error's words still show. The
  // remaining props can replace aria-invalid and aria-describedby, but not what is set after them.
  return (
    <FieldFrame id={inputId} label={label} hint={hint} error={error} className={className}>
      <span
        data-preview-state={previewState}
        className={classNames(fieldBox(disabled ? 'disabled' : error ? 'failed' : 'plain', size), fieldFocus)}
      >
        {icon}
        <input
          aria-invalid={error ? true : undefined}
          aria-describedby={error || hint ? `${inputId}-words` : undefined}
          {...input}
          id={inputId}
          disabled={disabled}
          aria-busy={busy || undefined}
          className="h-full min-w-0 flex-1 bg-transparent outline-none placeholder:text-ink-3 disabled:placeholder:text-ink-off"
        />
        {suffix && <span className="text-ink-3">{suffix}</span>}
        {busy && <Spinner />}
      </span>
    </FieldFrame>
  );
}
