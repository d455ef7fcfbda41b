/*
 * Opens a panel beside a trigger or another anchor and draws it through a portal, optionally with
 * an arrow. Opening state stays with the library's root, which gets the props not picked out here.
 * Layer and chrome come from hooks, because the portal takes the panel out of the DOM around its
 * trigger.
 */
import { Popover as BasePopover } from '@base-ui/react/popover';
import type { ComponentProps, ReactElement, ReactNode } from 'react';
import { classNames } from '../classNames.ts';
import type { PreviewState } from '../previewState.ts';
import { useIslandChrome } from './ChromeIsland.tsx';
import { useFloatingLayer } from './floatingLayer.ts';
import { PopupArrow } from './PopupArrow.tsx';
import { popupEdge, popupGap, popupMotion, popupSurface } from './popupMotion.ts';

type Positioning = ComponentProps<typeof BasePopover.Positioner>;

/**
 * Extra pixels between anchor and panel when an arrow is drawn, added to `popupGap`. The default
 * of `sideOffset` reads `arrow`, so `arrow` must stay before it in the parameter list.
 */
const arrowGap = 6;

interface PopoverProps extends Omit<ComponentProps<typeof BasePopover.Root>, 'children'>, PreviewState {
  /** The control that opens it; takes part as it is, a `Button` as a rule. */
  trigger?: ReactElement | undefined;
  /** Opens beside this instead of the trigger: an element, or a place made up by the caller. */
  anchor?: Positioning['anchor'];
  children: ReactNode;
  side?: Positioning['side'];
  align?: Positioning['align'];
  /**
   * A given number replaces the whole default, including the room for the arrow.
   */
  sideOffset?: number | undefined;
  arrow?: boolean | undefined;
  collisionAvoidance?: Positioning['collisionAvoidance'];
  container?: HTMLElement | null | undefined;
  /**
   * Merged after the shared surface, padding and motion classes.
   */
  className?: string | undefined;
  initialFocus?: ComponentProps<typeof BasePopover.Popup>['initialFocus'];
  finalFocus?: ComponentProps<typeof BasePopover.Popup>['finalFocus'];
  'aria-label'?: string | undefined;
  'aria-describedby'?: string | undefined;
}

/** A floating panel opened from a control. Escape or a press outside closes it and gives focus back. */
export function Popover({
  trigger,
  anchor,
  children,
  side = 'bottom',
  align = 'center',
  arrow = false,
  sideOffset = popupGap + (arrow ? arrowGap : 0),
  collisionAvoidance,
  container,
  className,
  initialFocus,
  finalFocus,
  'aria-label': label,
  'aria-describedby': describedBy,
  'data-preview-state': previewState,
  ...root
}: PopoverProps) {
  const layer = useFloatingLayer();
  const chrome = useIslandChrome();
  // Without a trigger the caller has to open the panel through the root's props and give an
  // `anchor` to place it. `aria-describedby` goes to the trigger, while `aria-label` names the
  // panel. The arrow's drawing is 14 by 8 and points up, so it is turned for the other sides. At
  // left or right its unturned box reaches 11 px out and 3 px in, which puts its centre 4 px out;
  // turned, it is 8 px wide and covers 0 to 8 px outside the edge.
  return (
    <BasePopover.Root {...root}>
      {trigger && <BasePopover.Trigger render={trigger} aria-describedby={describedBy} />}
      <BasePopover.Portal container={container ?? layer}>
        <BasePopover.Positioner
          anchor={anchor}
          side={side}
          align={align}
          sideOffset={sideOffset}
          arrowPadding={12}
          collisionPadding={popupEdge}
          collisionAvoidance={collisionAvoidance}
          data-chrome={chrome}
          data-kit-popup
          className="z-(--layer-floating)"
        >
          <BasePopover.Popup
            aria-label={label}
            initialFocus={initialFocus}
            finalFocus={finalFocus}
            data-preview-state={previewState}
            className={classNames(popupSurface, 'p-3 text-tool duration-(--time-quick)', popupMotion, className)}
          >
            {arrow && (
              <BasePopover.Arrow className="data-[side=bottom]:-top-2 data-[side=left]:-right-[11px] data-[side=left]:rotate-90 data-[side=right]:-left-[11px] data-[side=right]:-rotate-90 data-[side=top]:-bottom-2 data-[side=top]:rotate-180">
                <PopupArrow />
              </BasePopover.Arrow>
            )}
            {children}
          </BasePopover.Popup>
        </BasePopover.Positioner>
      </BasePopover.Portal>
    </BasePopover.Root>
  );
}
