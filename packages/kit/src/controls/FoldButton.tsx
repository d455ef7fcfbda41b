/*
 * Draws the button of a fold without holding its state: the caller passes `open` and changes it in
 * `onClick`.
 */
import type { ComponentPropsWithRef } from 'react';
import { classNames } from '../classNames.ts';
import { Icon } from '../icons/Icon.tsx';

/** Quiet words that unfold what stands below them. */
export function FoldButton({
  children,
  className,
  open,
  ...rest
}: ComponentPropsWithRef<'button'> & { open: boolean }) {
  // `rest` comes after `type` and aria-expanded and can replace them, while `className` is added
  // to the own classes.
  return (
    <button
      type="button"
      aria-expanded={open}
      {...rest}
      className={classNames(
        'flex h-[26px] w-fit max-w-full items-center gap-1 rounded-clip text-ink-3 transition-colors hover:text-ink',
        className,
      )}
    >
      <span className="truncate">{children}</span>
      <Icon name={open ? 'chevronDown' : 'chevronRight'} size={12} />
    </button>
  );
}
