import { Menu } from '@base-ui/react/menu';
import IconChevronRight from '@tabler/icons-react/icons/IconChevronRight';
import type { ReactNode } from 'react';
import { useIslandChrome } from './ChromeIsland.tsx';
import { useFloatingLayer } from './floatingLayer.ts';
import { menuRow, menuSurface } from './menuLook.ts';
import { popupEdge } from './popupMotion.ts';

interface SubmenuProps {
  icon?: ReactNode;
  label: string;
  disabled?: boolean | undefined;
  children: ReactNode;
}

/** A row that opens a further menu at its side. */
export function Submenu({ icon, label, disabled, children }: SubmenuProps) {
  const layer = useFloatingLayer();
  const chrome = useIslandChrome();
  return (
    <Menu.SubmenuRoot disabled={disabled}>
      <Menu.SubmenuTrigger className={menuRow()}>
        {icon}
        {label}
        <span className="ml-auto pl-5 text-ink-3">
          <IconChevronRight size={13} stroke={1.75} />
        </span>
      </Menu.SubmenuTrigger>
      <Menu.Portal container={layer}>
        <Menu.Positioner
          alignOffset={-4}
          collisionPadding={popupEdge}
          data-chrome={chrome}
          className="z-(--layer-floating)"
        >
          <Menu.Popup className={menuSurface}>{children}</Menu.Popup>
        </Menu.Positioner>
      </Menu.Portal>
    </Menu.SubmenuRoot>
  );
}
