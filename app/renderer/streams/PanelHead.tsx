/*
 * Draws the heading row of a panel: an optional mark, a title that is cut short when space runs
 * out, and a close button. The button is rendered through Popover.Close, so this has to stand
 * inside a Base UI popover.
 */
import { Popover } from '@base-ui/react/popover';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { ReactNode } from 'react';

/** How far it is, and the way out of the panel. */
export function PanelHead({ mark, title }: { title: string; mark?: ReactNode }) {
  return (
    <div className="-mr-1 mb-0.5 flex min-h-[26px] items-center gap-2">
      {mark}
      <h2 className="cut-wide min-w-0 flex-1 truncate text-title font-title">{title}</h2>
      <Popover.Close
        render={
          <IconButton label="Close" size="tool" hint={false}>
            <Icon name="close" size={15} />
          </IconButton>
        }
      />
    </div>
  );
}
