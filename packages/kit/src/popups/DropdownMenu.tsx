import { Menu } from '@base-ui/react/menu';
import type { ComponentProps, ReactElement, ReactNode } from 'react';
import { classNames } from '../classNames.ts';
import type { PreviewState } from '../previewState.ts';
import { useIslandChrome } from './ChromeIsland.tsx';
import { useFloatingLayer } from './floatingLayer.ts';
import { menuSurface } from './menuLook.ts';
import { popupEdge, popupGap } from './popupMotion.ts';

type Positioning = ComponentProps<typeof Menu.Positioner>;

interface DropdownMenuProps extends Omit<ComponentProps<typeof Menu.Root>, 'children'>, PreviewState {
  trigger?: ReactElement | undefined;
  /** For a menu that mostly tells: it opens under a resting pointer too, and a press keeps it open. */
  openOnHover?: boolean | undefined;
  /** Opens beside this instead of the trigger: an element, or a place made up by the caller. */
  anchor?: Positioning['anchor'];
  children: ReactNode;
  side?: Positioning['side'];
  align?: Positioning['align'];
  sideOffset?: number | undefined;
  container?: HTMLElement | null | undefined;
  className?: string | undefined;
  /** What gets the focus afterwards, where that is not what had it before. `false`: it stays. */
  finalFocus?: ComponentProps<typeof Menu.Popup>['finalFocus'];
  'aria-label'?: string | undefined;
}

/** A menu opened from a control. Fill it with `MenuItem`, `CheckboxMenuItem`, `MenuRadioGroup`, `Submenu`, … */
export function DropdownMenu({
  trigger,
  openOnHover,
  anchor,
  children,
  side = 'bottom',
  align = 'start',
  sideOffset = popupGap,
  container,
  className,
  finalFocus,
  'aria-label': label,
  'data-preview-state': previewState,
  ...root
}: DropdownMenuProps) {
  const layer = useFloatingLayer();
  const chrome = useIslandChrome();
  return (
    <Menu.Root {...root}>
      {trigger && <Menu.Trigger render={trigger} openOnHover={openOnHover} delay={350} closeDelay={200} />}
      <Menu.Portal container={container ?? layer}>
        <Menu.Positioner
          anchor={anchor}
          side={side}
          align={align}
          sideOffset={sideOffset}
          collisionPadding={popupEdge}
          data-chrome={chrome}
          data-kit-popup
          className="z-(--layer-floating)"
        >
          <Menu.Popup
            aria-label={label}
            finalFocus={finalFocus}
            data-preview-state={previewState}
            className={classNames(menuSurface, 'min-w-[190px]', className)}
          >
            {children}
          </Menu.Popup>
        </Menu.Positioner>
      </Menu.Portal>
    </Menu.Root>
  );
}
