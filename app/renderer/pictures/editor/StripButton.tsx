/*
 * A button whose look when chosen hangs on aria-pressed, which is absent if on is not given.
 * className comes after the spread, so one from the caller is lost.
 */
import type { ComponentPropsWithRef } from 'react';

interface StripButtonProps extends ComponentPropsWithRef<'button'> {
  /** Given for what toggles. */
  on?: boolean;
}

/** A word of the editor's strip. */
export const StripButton = ({ on, ...button }: StripButtonProps) => (
  <button
    type="button"
    aria-pressed={on}
    {...button}
    className="flex h-tool flex-none items-center gap-1.5 rounded-control px-2 font-medium text-ink-2 transition-colors hover:bg-hover hover:text-ink active:bg-press disabled:text-ink-off aria-pressed:bg-chosen aria-pressed:text-ink"
  />
);
