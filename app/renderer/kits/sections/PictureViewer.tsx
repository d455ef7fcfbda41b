/*
 * Keeps the one picture that is open in a small store of its own, so that showPicture can be
 * called from anywhere without passing props, and draws it while PictureViewer is mounted.
 */
import { useRef } from 'react';
import { create } from 'zustand';
import { ViewerFrame } from '../../viewer/ViewerFrame.tsx';
import { PictureView } from '../../viewer/views/PictureView.tsx';

/**
 * Null means closed. A second showPicture replaces the first, as there is room for one picture
 * only.
 */
const usePicture = create<{ shown: { name: string; address: string } | null }>(() => ({ shown: null }));

export const showPicture = (name: string, address: string): void => usePicture.setState({ shown: { name, address } });
/**
 * Defined outside the components, so the frame gets the same function on each render.
 */
const close = () => usePicture.setState({ shown: null });

/** A picture of a kit over the whole window. */
export function PictureViewer() {
  const shown = usePicture((state) => state.shown);
  return shown && <OpenPicture {...shown} />;
}

function OpenPicture({ address, name }: { name: string; address: string }) {
  const layer = useRef<HTMLDivElement>(null);
  return (
    <ViewerFrame layer={layer} name={name} onClose={close}>
      <main className="relative flex min-h-0 flex-1 px-2.5 pb-2.5">
        <PictureView address={address} name={name} />
      </main>
    </ViewerFrame>
  );
}
