import type { ComponentPropsWithRef } from 'react';
import { classNames } from '../classNames.ts';
import type { PreviewState } from '../previewState.ts';

interface ListRowProps extends ComponentPropsWithRef<'div'>, PreviewState {
  chosen?: boolean | undefined;
  /** Still listed, but not there: a folder on a drive that is away. */
  missing?: boolean | undefined;
}

/** A row with a picture: `Thumb`, name, then a count, badge or buttons. Roles and presses are the list's own. */
export function ListRow({ chosen, missing, className, ...rest }: ListRowProps) {
  return (
    <div
      {...rest}
      className={classNames(
        'group flex h-row items-center gap-[9px] rounded-[7px] px-2 text-read transition-colors [&>svg]:text-ink-2',
        chosen ? 'bg-chosen' : 'hover:bg-hover',
        missing && 'text-ink-3',
        className,
      )}
    />
  );
}
