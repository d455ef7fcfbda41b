import { Popover as BasePopover } from '@base-ui/react/popover';
import type { ReactNode } from 'react';
import { classNames } from '../classNames.ts';
import { IconButton } from '../controls/IconButton.tsx';
import { Icon } from '../icons/Icon.tsx';

interface PopoverTitleProps {
  /** For one that holds a panel's worth. */
  large?: boolean;
  /** Before the words: how far it is. */
  mark?: ReactNode;
  children: string;
}

/** What a popover is about, with the button that closes it. */
export function PopoverTitle({ children, large = false, mark }: PopoverTitleProps) {
  return (
    <div className={classNames('-mr-1 flex items-center gap-2', large ? 'mb-0.5 min-h-[26px]' : '-mt-1')}>
      {mark}
      <h2 className={classNames('min-w-0 flex-1 truncate font-title', large && 'cut-wide text-title')}>{children}</h2>
      <BasePopover.Close
        render={
          <IconButton label="Close" size={large ? 'tool' : 'mini'} hint={false}>
            <Icon name="close" size={large ? 15 : 13} />
          </IconButton>
        }
      />
    </div>
  );
}
