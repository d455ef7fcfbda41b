import type { ComponentPropsWithRef } from 'react';
import { classNames } from '../classNames.ts';
import { Icon } from '../icons/Icon.tsx';
import type { PreviewState } from '../previewState.ts';

interface TreeRowProps extends ComponentPropsWithRef<'div'>, PreviewState {
  /** 0 at the root. */
  depth?: number | undefined;
  /** Given for folders. */
  open?: boolean | undefined;
  chosen?: boolean | undefined;
}

/** A row of files and folders. */
export function TreeRow({ depth = 0, open, chosen, className, children, ...rest }: TreeRowProps) {
  const folder = open !== undefined;
  return (
    <div
      {...rest}
      className={classNames(
        'group flex h-tool items-center gap-1.5 rounded-[5px] pr-1.5 text-tool [&>svg]:text-ink-3',
        chosen ? 'bg-accent-soft' : 'hover:bg-hover',
        className,
      )}
      // A file's icon stands below that of its folder, behind the room of the chevron.
      style={{ paddingLeft: 6 + depth * (folder ? 19 : 25) }}
    >
      {folder && <Icon name={open ? 'chevronDown' : 'chevronRight'} size={13} />}
      {children}
    </div>
  );
}
