import { useEffect, useRef, type ComponentPropsWithRef } from 'react';
import { classNames } from '../classNames.ts';

interface TypingOptionProps extends Omit<ComponentPropsWithRef<'div'>, 'ref'> {
  highlighted: boolean;
  disabled?: boolean | undefined;
  /** A picture with its name under it, in a grid. */
  tile?: boolean | undefined;
  onHighlight: () => void;
  onPick: () => void;
}

/** One row of a list that opens while the person types. The focus stays in the words, which name it by its `id`. */
export function TypingOption({
  highlighted,
  disabled,
  tile,
  onHighlight,
  onPick,
  className,
  ...rest
}: TypingOptionProps) {
  const option = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // A row under the pointer is in view already, and the list must not move beneath it.
    if (!highlighted || option.current!.matches(':hover')) return;
    // With the next frame, so that a list that has just been made is not laid out twice.
    const frame = requestAnimationFrame(() => option.current?.scrollIntoView({ block: 'nearest' }));
    return () => cancelAnimationFrame(frame);
  }, [highlighted]);
  return (
    <div
      {...rest}
      ref={option}
      role="option"
      aria-selected={highlighted}
      aria-disabled={disabled || undefined}
      onPointerMove={highlighted ? undefined : onHighlight}
      onClick={onPick}
      className={classNames(
        'min-w-0 flex-none scroll-my-7 rounded-control select-none aria-disabled:text-ink-3 aria-selected:bg-chosen',
        tile ? 'p-1' : 'flex h-row items-center gap-[9px] px-2 whitespace-nowrap',
        className,
      )}
    />
  );
}
