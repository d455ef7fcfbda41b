/*
 * Draws a menu row that can be checked, putting the caller's content after a mark column in the
 * row look shared with the other menu items.
 */
import { Menu } from '@base-ui/react/menu';
import type { ComponentProps } from 'react';
import { Icon } from '../icons/Icon.tsx';
import { menuRow } from './menuLook.ts';

type CheckboxMenuItemProps = Omit<ComponentProps<typeof Menu.CheckboxItem>, 'className' | 'style' | 'render'>;

/** A row with a check mark that toggles; the menu stays open. */
export function CheckboxMenuItem({ children, ...rest }: CheckboxMenuItemProps) {
  // The mark's column keeps its 15 px even when no check is drawn, so labels line up.
  return (
    <Menu.CheckboxItem {...rest} className={menuRow()}>
      <span className="grid w-[15px] flex-none place-items-center text-ink-2">
        <Menu.CheckboxItemIndicator>
          <Icon name="check" size={15} />
        </Menu.CheckboxItemIndicator>
      </span>
      {children}
    </Menu.CheckboxItem>
  );
}
