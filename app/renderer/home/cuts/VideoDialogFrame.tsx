/*
 * Wraps the contents in a modal dialog with a backdrop, a close button and a fade. Whether it is
 * open is decided outside: Escape or a press beside it only calls onClose, and onClosed follows
 * when the fade has ended, which is the time to unmount.
 */
import { Dialog } from '@base-ui/react/dialog';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useFloatingLayer } from '@vantora/kit/popups/floatingLayer.ts';
import { useRef, type KeyboardEventHandler, type ReactNode } from 'react';

interface VideoDialogFrameProps {
  name: string;
  open: boolean;
  onClose: () => void;
  onClosed: () => void;
  onKeyDown: KeyboardEventHandler;
  /** Where the focus goes once it is closed. */
  cameFrom: () => HTMLElement | null;
  children: ReactNode;
}

/** As wide as a low window lets the video keep its shape. */
const width = 'max(500px, min(760px, 100vw - 64px, (100vh - 360px) * 16 / 9 + 32px))';
/**
 * Base UI sets the starting and ending attributes, and waits for this transition before it reports
 * the change as complete.
 */
const fade =
  'transition-opacity duration-(--time-move) data-ending-style:opacity-0 data-ending-style:duration-(--time-leave) data-starting-style:opacity-0';

/**
 * In a window of 1400 by 700 the width is the least of 760, 1336 and about 636, so 636; it does
 * not go below 500.
 */
export function VideoDialogFrame(props: VideoDialogFrameProps) {
  const { cameFrom, children, name, onClose, onClosed, onKeyDown, open } = props;
  const layer = useFloatingLayer();
  // Takes the first focus itself, so that no button is focused on opening and digit keys work at
  // once.
  const card = useRef<HTMLDivElement>(null);
  // If cameFrom finds nothing, true leaves the return of the focus to the library.
  return (
    <Dialog.Root
      open={open}
      onOpenChange={(opens) => !opens && onClose()}
      onOpenChangeComplete={(isOpen) => !isOpen && onClosed()}
    >
      <Dialog.Portal container={layer}>
        <Dialog.Backdrop className={`fixed inset-0 z-(--layer-dialog) bg-scrim ${fade}`} />
        <Dialog.Viewport className="fixed inset-0 z-(--layer-dialog) grid place-items-center overflow-y-auto py-4">
          <Dialog.Popup
            ref={card}
            aria-modal
            aria-label={`Video: ${name}`}
            data-kit-popup
            data-clip-video
            initialFocus={card}
            finalFocus={() => cameFrom() ?? true}
            onKeyDown={onKeyDown}
            style={{ width: `calc(${width})` }}
            className={`relative flex flex-col gap-3 rounded-sheet bg-raised p-4 text-body text-ink shadow-dialog outline-none ${fade}`}
          >
            {children}
            <IconButton label="Close" className="absolute! top-6 right-6 bg-raised! shadow-pop" onClick={onClose}>
              <Icon name="close" />
            </IconButton>
          </Dialog.Popup>
        </Dialog.Viewport>
      </Dialog.Portal>
    </Dialog.Root>
  );
}
