/*
 * Draws the button that opens the head's menus; callers add classes and other button props.
 */
import type { ComponentPropsWithRef } from 'react';

/** A quiet button of the chat's head. */
export function HeadChip({ className = '', ...rest }: ComponentPropsWithRef<'button'>) {
  // `type` stands before the spread, so a caller can override it; `className` is joined, not
  // replaced.
  return (
    <button
      type="button"
      {...rest}
      className={`flex h-tool flex-none items-center gap-1 rounded-control px-[5px] font-medium whitespace-nowrap text-ink-2 -outline-offset-1 transition-colors hover:bg-hover hover:text-ink active:bg-press ${className}`}
    />
  );
}
