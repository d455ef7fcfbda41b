import { Tooltip as BaseTooltip } from '@base-ui/react/tooltip';
import { cloneElement, useId, useRef, useState, type ReactElement, type ReactNode } from 'react';
import { classNames } from '../classNames.ts';
import { useIslandChrome } from './ChromeIsland.tsx';
import { useFloatingLayer } from './floatingLayer.ts';
import { popupEdge, popupGap, popupMotion } from './popupMotion.ts';

interface TooltipProps {
  label: ReactNode;
  shortcut?: string | undefined;
  children: ReactElement<{ 'aria-describedby'?: string | undefined }>;
  /** Milliseconds of hover before it opens. */
  delay?: number | undefined;
  side?: 'top' | 'right' | 'bottom' | 'left' | undefined;
  disabled?: boolean | undefined;
  /** Lets the label wrap, up to this many lines; without it the label stays on one. */
  lines?: number | undefined;
}

/** A short label beside one element. The element passes `aria-describedby` on to the page. */
export function Tooltip({
  label,
  shortcut,
  children,
  delay = 400,
  side = 'top',
  disabled = false,
  lines,
}: TooltipProps) {
  const [open, setOpen] = useState(false);
  const wrapper = useRef<HTMLSpanElement>(null);
  const id = useId();
  const layer = useFloatingLayer();
  const chrome = useIslandChrome();
  const shown = open && !disabled;
  return (
    <BaseTooltip.Root open={shown} onOpenChange={setOpen} disabled={disabled} disableHoverablePopup>
      <BaseTooltip.Trigger delay={delay} render={<span ref={wrapper} className="contents" />}>
        {cloneElement(children, { 'aria-describedby': shown ? id : children.props['aria-describedby'] })}
      </BaseTooltip.Trigger>
      <BaseTooltip.Portal container={layer}>
        <BaseTooltip.Positioner
          anchor={() => wrapper.current?.firstElementChild ?? null}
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
