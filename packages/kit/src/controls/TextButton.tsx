/*
 * Draws an underlined button for use within text: the caller's props may override even `type`,
 * while its `className` is handed on together with the fixed look and does not replace it.
 */
import type { ComponentPropsWithRef } from 'react';
import { classNames } from '../classNames.ts';

/** An action among words: in a notice, under a paragraph. */
export function TextButton({ className, ...rest }: ComponentPropsWithRef<'button'>) {
  return (
    <button
      type="button"
      {...rest}
      className={classNames(
        'rounded-clip font-strong text-ink underline decoration-line-control underline-offset-[2.5px] transition-colors hover:decoration-current disabled:text-ink-off disabled:no-underline',
        className,
      )}
    />
  );
}
