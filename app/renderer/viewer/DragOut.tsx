import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { RefObject } from 'react';
import { beginMediaDrag } from '../frame/mediaDrag.ts';
import { fileName } from '../media/fileWords.ts';
import { useTimelineDock } from '../studio/layout/timelineDock.ts';
import { closeViewer } from './viewerStore.ts';

/**
 * The hand takes the file out of the viewer, which lets the film and its timeline be seen until it is dropped. The keys have
 * "Add at the playhead" in the menu.
 */
export function DragOut({ layer, path }: { path: ProjectPath; layer: RefObject<HTMLElement | null> }) {
  const kind = kindOf(path);
  if (kind === 'other' || kind === 'font') return null;
  return (
    <IconButton
      draggable
      tabIndex={-1}
      label="Drag into the film"
      className="cursor-grab"
      onDragStart={(event) => {
        beginMediaDrag(event, [{ source: 'project', path, kind, name: fileName(path) }]);
        useTimelineDock.setState({ open: true });
        // What goes while the drag begins would end it.
        setTimeout(() => layer.current?.toggleAttribute('data-dragging', true));
      }}
      onDragEnd={({ dataTransfer }) => {
        layer.current?.toggleAttribute('data-dragging', false);
        if (dataTransfer.dropEffect !== 'none') closeViewer();
      }}
    >
      <Icon name="move" />
    </IconButton>
  );
}
