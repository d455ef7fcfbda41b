/*
 * Nests a second menu in a row of the first: the row is the trigger, and its popup is drawn
 * through a portal of its own. The nested root keeps the opening state, so the caller only
 * supplies rows as children.
 */
import { Menu } from '@base-ui/react/menu';
import type { ReactNode } from 'react';
import { Icon } from '../icons/Icon.tsx';
import { useIslandChrome } from './ChromeIsland.tsx';
import { useFloatingLayer } from './floatingLayer.ts';
import { menuRow, menuSurface } from './menuLook.ts';
import { popupEdge } from './popupMotion.ts';

interface SubmenuProps {
  icon?: ReactNode;
  label: string;
  /** What is chosen in it. */
  value?: string | undefined;
  disabled?: boolean | undefined;
  children: ReactNode;
}

/** A row that opens a further menu at its side. */
export function Submenu({ icon, label, value, disabled, children }: SubmenuProps) {
  const layer = useFloatingLayer();
  // The context reaches through the parent menu's portal, so a submenu gets the same chrome as the
  // menu it opens from.
  const chrome = useIslandChrome();
  return (
    <Menu.SubmenuRoot disabled={disabled}>
      <Menu.SubmenuTrigger className={menuRow()}>
        {icon}
        {label}
        <span className="ml-auto flex items-center gap-1 pl-5 text-ink-3">
          <span className="max-w-40 truncate">{value}</span>
          <Icon name="chevronRight" size={13} />
        </span>
      </Menu.SubmenuTrigger>
      <Menu.Portal container={layer}>
        <Menu.Positioner
          alignOffset={-4}
          collisionPadding={popupEdge}
          data-chrome={chrome}
          data-kit-popup
          className="z-(--layer-floating)"
        >
          <Menu.Popup className={`${menuSurface} min-w-[190px]`}>{children}</Menu.Popup>
        </Menu.Positioner>
      </Menu.Portal>
    </Menu.SubmenuRoot>
  );
}
