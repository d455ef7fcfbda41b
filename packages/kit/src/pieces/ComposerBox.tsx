import { Children, type ComponentPropsWithRef, type ReactNode } from 'react';
import { classNames } from '../classNames.ts';

interface ComposerBoxProps extends ComponentPropsWithRef<'div'> {
  /** What goes with the next message, a line each, above the words. Their keys are the callers'. */
  staged?: ReactNode;
  /** Icon buttons at the left, the send button at the right end. */
  foot: ReactNode;
}

/** The box in which the person writes to an agent. Its child is the editor. */
export function ComposerBox({ staged, foot, className, children, ...rest }: ComposerBoxProps) {
  return (
    <div
      {...rest}
      className={classNames(
        'rounded-[12px] bg-field text-read inset-ring inset-ring-line-strong transition-shadow focus-within:inset-ring-[1.5px] focus-within:inset-ring-line-control data-[preview-state=focus]:outline-none data-[preview-state=focus]:inset-ring-[1.5px] data-[preview-state=focus]:inset-ring-line-control',
        className,
      )}
    >
      {Children.toArray(staged).map((line, place) => (
        <div key={place} className="flex min-h-[30px] items-center gap-2 border-b border-line py-1 pr-2 pl-3">
          {line}
        </div>
      ))}
      <div className="min-h-[34px] px-3 pt-[9px] pb-1">{children}</div>
      <div className="flex items-center gap-1 px-1.5 pt-1 pb-1.5">{foot}</div>
    </div>
  );
}
