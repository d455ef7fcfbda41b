import { Dialog as BaseDialog } from '@base-ui/react/dialog';
import type { ComponentProps, CSSProperties, ReactElement, ReactNode } from 'react';
import { classNames } from '../classNames.ts';
import { useFloatingLayer } from './floatingLayer.ts';

interface DialogProps extends Omit<ComponentProps<typeof BaseDialog.Root>, 'children'> {
  trigger?: ReactElement | undefined;
  title: ReactNode;
  /** Why the last attempt came to nothing; stands above the title. */
  failure?: string | undefined;
  /** What follows from it, in a sentence or two. */
  description?: ReactNode;
  children?: ReactNode;
  /** Buttons at the lower right, size `home`; the one that does it stands last. */
  actions?: ReactNode;
  /** Width and the like; 420 px without it. */
  className?: string | undefined;
  style?: CSSProperties | undefined;
  initialFocus?: ComponentProps<typeof BaseDialog.Popup>['initialFocus'];
  finalFocus?: ComponentProps<typeof BaseDialog.Popup>['finalFocus'];
  /** Drawn between the page and the dialog. */
  behind?: ReactNode;
}

/** A question or a form above the page. Focus stays inside and returns to where it was. */
export function Dialog({
  trigger,
  title,
  failure,
  description,
  children,
  actions,
  className = 'w-[420px]',
  style,
  initialFocus,
  finalFocus,
  behind,
  ...root
}: DialogProps) {
  const layer = useFloatingLayer();
  return (
    <BaseDialog.Root {...root}>
      {trigger && <BaseDialog.Trigger render={trigger} />}
      <BaseDialog.Portal container={layer}>
        <BaseDialog.Backdrop className="fixed inset-0 z-(--layer-dialog) bg-scrim transition-opacity duration-(--time-quick) data-ending-style:opacity-0 data-ending-style:duration-(--time-leave) data-starting-style:opacity-0" />
        <BaseDialog.Viewport className="fixed inset-0 z-(--layer-dialog) grid grid-cols-[minmax(0,1fr)] place-items-center overflow-y-auto p-6">
          {behind}
          <BaseDialog.Popup
            aria-modal
            data-kit-popup
            initialFocus={initialFocus}
            finalFocus={finalFocus}
            className={classNames(dialogSurface, className)}
            style={style}
          >
            {failure && (
              <p role="alert" className="mb-2 text-read text-failed">
                {failure}
              </p>
            )}
            <BaseDialog.Title className="cut-wide text-title">{title}</BaseDialog.Title>
            {description && <BaseDialog.Description className="mt-1 text-ink-2">{description}</BaseDialog.Description>}
            {children}
            {actions && <div className="mt-5 flex justify-end gap-2">{actions}</div>}
          </BaseDialog.Popup>
        </BaseDialog.Viewport>
      </BaseDialog.Portal>
    </BaseDialog.Root>
  );
}

const dialogSurface = [
  'relative max-w-full rounded-sheet bg-raised p-5 text-body text-ink shadow-dialog outline-none',
  'transition-[opacity,scale] duration-(--time-quick) ease-land',
  'data-starting-style:scale-(--popup-scale) data-starting-style:opacity-0',
  'data-ending-style:opacity-0 data-ending-style:duration-(--time-leave)',
].join(' ');
