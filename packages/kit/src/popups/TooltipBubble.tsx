/*
 * Draws one tooltip beside an anchor, through a portal, with no trigger of its own. The owner
 * decides with `open`; the bubble only reports back, through `onDismiss` when the library wants it
 * closed and through `onClosed` once the way out has ended. An owner that unmounts it at
 * `onDismiss` cuts the fading short, so it has to stay until `onClosed`.
 */
import { Tooltip as BaseTooltip } from '@base-ui/react/tooltip';
import { useEffect, useState, type ReactNode } from 'react';
import { classNames } from '../classNames.ts';
import { useIslandChrome } from './ChromeIsland.tsx';
import { useFloatingLayer } from './floatingLayer.ts';
import { popupEdge, popupGap, popupMotion } from './popupMotion.ts';

interface TooltipBubbleProps {
  id: string;
  label: ReactNode;
  shortcut?: string | undefined;
  side?: 'top' | 'right' | 'bottom' | 'left' | undefined;
  /**
   * How many lines the label may fill before it is clamped. Left out or 0, the label stays on a
   * single line and does not wrap.
   */
  lines?: number | undefined;
  open: boolean;
  anchor: () => Element | null;
  onDismiss: () => void;
  /** It has faded away. */
  onClosed: () => void;
}

/** What a `Tooltip` shows. */
export function TooltipBubble({
  id,
  label,
  shortcut,
  side = 'top',
  lines,
  open,
  anchor,
  onDismiss,
  onClosed,
}: TooltipBubbleProps) {
  // Read through a hook, so entering or leaving full screen moves an open bubble into the element
  // that is then visible.
  const layer = useFloatingLayer();
  const chrome = useIslandChrome();
  // Drawn closed first, or it would stand there without having come.
  const [entered, setEntered] = useState(false);
  // Turns true one frame after mounting and stays so; from then on `open` alone decides. Cancelled
  // when the bubble is gone before that frame.
  useEffect(() => {
    const frame = requestAnimationFrame(() => setEntered(true));
    return () => cancelAnimationFrame(frame);
  }, []);
  return (
    <BaseTooltip.Root
      open={open && entered}
      onOpenChange={(next) => !next && onDismiss()}
      onOpenChangeComplete={(next) => !next && onClosed()}
      disableHoverablePopup
    >
      <BaseTooltip.Portal container={layer}>
        <BaseTooltip.Positioner
          anchor={anchor}
          side={side}
          sideOffset={popupGap}
          collisionPadding={popupEdge}
          data-chrome={chrome}
          className="pointer-events-none z-(--layer-tooltip)"
        >
          <BaseTooltip.Popup
            id={id}
            role="tooltip"
            className={classNames(
              'inline-flex min-h-6 items-center gap-2 rounded-control bg-tip px-2 text-tool text-on-tip duration-(--time-quick)',
              lines ? 'max-w-[300px] py-1' : 'whitespace-nowrap',
              popupMotion,
            )}
          >
            {lines ? (
              <span className="line-clamp-(--lines) wrap-anywhere" style={{ '--lines': lines } as object}>
                {label}
              </span>
            ) : (
              label
            )}
            {shortcut && <span className="opacity-66">{shortcut}</span>}
          </BaseTooltip.Popup>
        </BaseTooltip.Positioner>
      </BaseTooltip.Portal>
    </BaseTooltip.Root>
  );
}
