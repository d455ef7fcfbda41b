import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useDialogFocus } from '@vantora/kit/surfaces/useDialogFocus.ts';
import { useRef } from 'react';
import { create } from 'zustand';
import { PictureView } from '../../viewer/views/PictureView.tsx';

const usePicture = create<{ shown: { name: string; address: string } | null }>(() => ({ shown: null }));

export const showPicture = (name: string, address: string): void => usePicture.setState({ shown: { name, address } });
const close = () => usePicture.setState({ shown: null });

/** A picture of a kit over the whole window. */
export function PictureViewer() {
  const shown = usePicture((state) => state.shown);
  return shown && <OpenPicture {...shown} />;
}

function OpenPicture({ address, name }: { name: string; address: string }) {
  const layer = useRef<HTMLDivElement>(null);
  useDialogFocus({ open: true, onClose: close, container: layer });
  return (
    <div
      ref={layer}
      role="dialog"
      aria-modal
      aria-label={`Preview of ${name}`}
      tabIndex={-1}
      className="fixed inset-0 z-(--layer-dialog) flex flex-col bg-ground text-tool text-ink outline-none"
    >
      <header className="drag-region clear-of-buttons-right clear-of-buttons-left flex h-11 flex-none items-center gap-2 px-2.5">
        <h2 title={name} className="cut-wide min-w-0 flex-1 truncate pl-2 text-read font-title">
          {name}
        </h2>
        <Button icon={<Icon name="close" size={14} />} aria-label="Close preview" className="no-drag" onClick={close}>
          Close
        </Button>
      </header>
      <main className="relative flex min-h-0 flex-1 px-2.5 pb-2.5">
        <PictureView address={address} name={name} />
      </main>
    </div>
  );
}
