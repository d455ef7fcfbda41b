import { useId, type ComponentPropsWithRef } from 'react';
import { classNames } from '../classNames.ts';
import { FieldFrame, type FieldWords } from './FieldFrame.tsx';
import { fieldBox, fieldFocus } from './fieldLook.ts';

interface TextAreaProps extends Omit<ComponentPropsWithRef<'textarea'>, 'style'>, FieldWords {}

/** Several lines of text; grows with them. */
export function TextArea({ label, hint, error, disabled, className, id, ...area }: TextAreaProps) {
  const ownId = useId();
  const areaId = id ?? ownId;
  return (
    <FieldFrame id={areaId} label={label} hint={hint} error={error} className={className}>
      <span className={classNames(fieldBox(disabled ? 'disabled' : error ? 'failed' : 'plain'), fieldFocus)}>
        <textarea
          aria-invalid={error ? true : undefined}
          aria-describedby={error || hint ? `${areaId}-words` : undefined}
          {...area}
          id={areaId}
          disabled={disabled}
          className="field-sizing-content min-h-14 w-full resize-none bg-transparent px-[9px] py-1.5 text-read outline-none placeholder:text-ink-3"
        />
      </span>
    </FieldFrame>
  );
}
