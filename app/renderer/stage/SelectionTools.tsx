import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { showCombo } from '@vantora/kit/keys/showCombo.ts';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { ReactNode } from 'react';
import { commentOnChosen } from '../comments/pointAt.ts';
import { useFilm } from '../studio/FilmContext.ts';
import { canRetype } from '../studio/layers/selectElement.ts';
import { useColumnButton } from '../studio/layout/sideColumn.ts';
import { TextLooks } from './TextLooks.tsx';

interface SelectionToolsProps {
  selection: DomEditSelection;
  /** Screen pixels, from the film's corner. */
  box: { left: number; top: number; height: number };
  /** The film on the screen. */
  room: { width: number; height: number };
  /** While it is cropped, they stand in the place of the others. */
  cropTools: ReactNode;
}

const HEIGHT = 32;
const GAP = 8;
const WIDTH = 268;

/** Floats above the chosen thing, never on it; below it where the picture ends. */
export function SelectionTools({ selection, box, room, cropTools }: SelectionToolsProps) {
  const film = useFilm();
  const { isOpen, blocked, toggle } = useColumnButton('inspector');
  const words = canRetype(selection) && selection.capabilities.canEditStyles;
  return (
    <div
      role="toolbar"
      aria-label={cropTools ? 'Crop presets' : `Tools for ${selection.label}`}
      data-stage-tools
      className="pointer-events-auto absolute z-2 flex h-8 items-center rounded-panel bg-raised px-1 text-tool text-ink shadow-pop"
      style={placeBeside(box, room, words || cropTools ? WIDTH : 64)}
      onPointerDown={(event) => event.stopPropagation()}
      onDoubleClick={(event) => event.stopPropagation()}
    >
      {cropTools || (
        <>
          <IconButton
            size="tool"
            label="Tell the agent about it"
            shortcut={showCombo('c')}
            onClick={() => commentOnChosen(film)}
          >
            <Icon name="comment" size={15} />
          </IconButton>
          {words && <TextLooks key={selection.handle} selection={selection} />}
          <IconButton
            size="tool"
            label="More actions"
            data-folds="inspector"
            on={isOpen}
            blocked={blocked}
            onClick={toggle}
          >
            <Icon name="more" size={15} />
          </IconButton>
        </>
      )}
    </div>
  );
}

function placeBeside(
  { left, top, height }: SelectionToolsProps['box'],
  room: SelectionToolsProps['room'],
  width: number,
) {
  const along = Math.max(0, Math.min(left, room.width - width));
  const [above, below] = [top - HEIGHT - GAP, top + height + GAP];
  if (above >= 0) return { left: along, top: above };
  if (below + HEIGHT <= room.height) return { left: along, top: below };
  // What fills the picture leaves no room in it; the row above the film has some in its middle.
  return { left: (room.width - width) / 2, top: -HEIGHT - 3 };
}
