/*
 * Wraps an area of the page so that a menu opens over it, and draws that menu through a portal.
 * State and events of the menu belong to the library's root, which receives the props not picked
 * out here. The portal moves the popup out of its DOM surroundings, so layer and chrome are read
 * from hooks and handed on explicitly.
 */
import { ContextMenu as BaseContextMenu } from '@base-ui/react/context-menu';
import type { ComponentProps, ReactElement, ReactNode } from 'react';
import { classNames } from '../classNames.ts';
import type { PreviewState } from '../previewState.ts';
import { useIslandChrome } from './ChromeIsland.tsx';
import { useFloatingLayer } from './floatingLayer.ts';
import { menuSurface } from './menuLook.ts';
import { popupEdge } from './popupMotion.ts';

interface ContextMenuProps extends Omit<ComponentProps<typeof BaseContextMenu.Root>, 'children'>, PreviewState {
  /** The area that answers a secondary click. */
  trigger: ReactElement;
  children: ReactNode;
  /**
   * Null and undefined both fall back to the floating layer.
   */
  container?: HTMLElement | null | undefined;
  className?: string | undefined;
  'aria-label'?: string | undefined;
}

/** A menu at the pointer, opened by a secondary click or a long press on an area. */
export function ContextMenu({
  trigger,
  children,
  container,
  className,
  'aria-label': label,
  'data-preview-state': previewState,
  ...root
}: ContextMenuProps) {
  const layer = useFloatingLayer();
  // React context crosses portals but inherited DOM attributes don't, hence `data-chrome` is
  // repeated on the positioner; undefined leaves the attribute out.
  const chrome = useIslandChrome();
  return (
    <BaseContextMenu.Root {...root}>
      <BaseContextMenu.Trigger render={trigger} />
      <BaseContextMenu.Portal container={container ?? layer}>
        <BaseContextMenu.Positioner
          collisionPadding={popupEdge}
          data-chrome={chrome}
          data-kit-popup
          className="z-(--layer-floating)"
        >
          <BaseContextMenu.Popup
            aria-label={label}
            data-preview-state={previewState}
            className={classNames(menuSurface, 'min-w-[190px]', className)}
          >
            {children}
          </BaseContextMenu.Popup>
        </BaseContextMenu.Positioner>
      </BaseContextMenu.Portal>
    </BaseContextMenu.Root>
  );
}
