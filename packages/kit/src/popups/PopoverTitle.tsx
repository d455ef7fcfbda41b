import { Popover as BasePopover } from '@base-ui/react/popover';
import { IconButton } from '../controls/IconButton.tsx';
import { Icon } from '../icons/Icon.tsx';

/** What a popover is about, with the button that closes it. */
export function PopoverTitle({ children }: { children: string }) {
  return (
    <div className="-mt-1 -mr-1 flex items-center gap-2">
      <b className="min-w-0 flex-1 truncate font-title">{children}</b>
      <BasePopover.Close
        render={
          <IconButton label="Close" size="mini" hint={false}>
            <Icon name="close" size={13} />
          </IconButton>
        }
      />
    </div>
  );
}
