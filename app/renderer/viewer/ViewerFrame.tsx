/*
 * Lays a dialog over the whole window: a header with the name, the facts, the actions and a Close
 * button, and the children below it. It keeps no state; the caller owns `layer` and decides what
 * closing does.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useDialogFocus } from '@vantora/kit/surfaces/useDialogFocus.ts';
import type { ReactNode, RefObject } from 'react';

interface ViewerFrameProps {
  /**
   * Becomes the root element, which scripts can focus thanks to its tabIndex of -1. A
   * `data-dragging` set on it hides the viewer but leaves it in the page, so a drag that began
   * inside can go on.
   */
  layer: RefObject<HTMLDivElement | null>;
  name: string;
  /** Beside the name. */
  about?: ReactNode;
  /** What can be done with what is shown. */
  actions?: ReactNode;
  onClose: () => void;
  children: ReactNode;
}

/** One thing over the whole window, below its name and the way back. */
export function ViewerFrame({ about, actions, children, layer, name, onClose }: ViewerFrameProps) {
  // `open` is constant, as the frame counts as open for as long as it is mounted.
  useDialogFocus({ open: true, onClose, container: layer });
  return (
    <div
      ref={layer}
      role="dialog"
      aria-modal
      aria-label={`Preview of ${name}`}
      tabIndex={-1}
      data-viewer
      className="group/viewer fixed inset-0 z-(--layer-dialog) flex flex-col bg-ground text-tool text-ink outline-none data-dragging:invisible"
    >
      <header className="drag-region flex h-11 flex-none items-center gap-2 px-2.5">
        <div className="no-drag clear-of-buttons-left flex min-w-0 flex-1 items-baseline gap-2 pl-2">
          <h2 title={name} className="cut-wide truncate text-read font-title">
            {name}
          </h2>
          {about}
        </div>
        <div className="no-drag clear-of-buttons-right flex flex-none items-center gap-1">
          {actions}
          <Button
            icon={<Icon name="close" size={14} />}
            aria-label="Close preview"
            title="Close (Esc)"
            onClick={onClose}
          >
            Close
          </Button>
        </div>
      </header>
      {children}
    </div>
  );
}
