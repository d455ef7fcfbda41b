import { Popover } from '@base-ui/react/popover';
import type { ComponentProps, ComponentPropsWithRef } from 'react';
import { classNames } from '../classNames.ts';
import { useIslandChrome } from './ChromeIsland.tsx';
import { useFloatingLayer } from './floatingLayer.ts';
import { popupEdge, popupGap, popupSurface } from './popupMotion.ts';

type Positioning = ComponentProps<typeof Popover.Positioner>;

export interface FloatingProps extends ComponentPropsWithRef<'div'> {
  anchor: Positioning['anchor'];
  side?: Positioning['side'];
  align?: Positioning['align'];
}

/**
 * A surface beside something that keeps the focus and the keys. It is there as long as it is drawn, and turns to the
 * other side where there is no room. `--anchor-width` and `--available-height` tell its room.
 */
export function Floating({ align = 'start', anchor, className, side = 'top', ...surface }: FloatingProps) {
  const layer = useFloatingLayer();
  const chrome = useIslandChrome();
  return (
    <Popover.Root open>
      <Popover.Portal container={layer}>
        <Popover.Positioner
          anchor={anchor}
          side={side}
          align={align}
          sideOffset={popupGap}
          collisionPadding={popupEdge}
          collisionAvoidance={{ fallbackAxisSide: 'none' }}
          data-chrome={chrome}
          className="z-(--layer-floating)"
        >
          <div
            {...surface}
            onMouseDown={(event) => event.preventDefault()}
            className={classNames(popupSurface, 'text-tool', className)}
          />
        </Popover.Positioner>
      </Popover.Portal>
    </Popover.Root>
  );
}
