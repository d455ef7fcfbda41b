import { PreviewCard } from '@base-ui/react/preview-card';
import { useState, type ReactElement, type ReactNode } from 'react';
import { classNames } from '../classNames.ts';
import { useIslandChrome } from './ChromeIsland.tsx';
import { useFloatingLayer } from './floatingLayer.ts';
import { popupEdge, popupGap, popupMotion, popupSurface } from './popupMotion.ts';

interface PeekProps {
  /** Its area opens the panel while the pointer rests on it. */
  trigger: ReactElement;
  disabled: boolean;
  /** The keys have opened it, and close it. */
  pinned?: boolean;
  'aria-label': string;
  children: (close: () => void) => ReactNode;
}

/** What is inside a row, at its side: the pointer goes over and presses one thing of it. */
export function Peek({ 'aria-label': label, children, disabled, pinned = false, trigger }: PeekProps) {
  const layer = useFloatingLayer();
  const chrome = useIslandChrome();
  const [open, setOpen] = useState(false);
  return (
    <PreviewCard.Root
      open={(open || pinned) && !disabled}
      onOpenChange={(opens, { reason }) => setOpen(opens && reason !== 'trigger-focus')}
    >
      <PreviewCard.Trigger render={trigger} delay={350} closeDelay={200} />
      <PreviewCard.Portal container={layer}>
        <PreviewCard.Positioner
          side="right"
          align="start"
          sideOffset={popupGap}
          collisionPadding={popupEdge}
          data-chrome={chrome}
          className="z-(--layer-floating)"
        >
          <PreviewCard.Popup
            aria-label={label}
            className={classNames(
              popupSurface,
              'flex max-h-(--available-height) w-[247px] flex-col p-1.5 duration-(--time-quick)',
              popupMotion,
            )}
          >
            {children(() => setOpen(false))}
          </PreviewCard.Popup>
        </PreviewCard.Positioner>
      </PreviewCard.Portal>
    </PreviewCard.Root>
  );
}
