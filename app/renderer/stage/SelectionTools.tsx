import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { NumberField } from '@vantora/kit/controls/NumberField.tsx';
import { ColorWheel } from '@vantora/kit/colour/ColorWheel.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { showCombo } from '@vantora/kit/keys/showCombo.ts';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuRadioGroup } from '@vantora/kit/popups/MenuRadioGroup.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import { useEffect, useRef, useState } from 'react';
import { commentOnChosen } from '../comments/pointAt.ts';
import { useFilm } from '../studio/FilmContext.ts';
import { hexOf } from './hexColour.ts';
import { readFontFamilies } from './fontFamilies.ts';
import { canRetype } from './selectElement.ts';

interface SelectionToolsProps {
  selection: DomEditSelection;
  /** Screen pixels, from the film's corner. */
  box: { left: number; top: number; height: number };
  /** The film on the screen. */
  room: { width: number; height: number };
  onRetype: () => void;
}

const HEIGHT = 32;
const GAP = 8;
const WIDTH = 268;

/** Floats above the chosen thing, never on it; below it where the picture ends. */
export function SelectionTools({ selection, box, room, onRetype }: SelectionToolsProps) {
  const film = useFilm();
  const { edits } = film;
  const words = canRetype(selection);
  return (
    <div
      role="toolbar"
      aria-label={`Tools for ${selection.label}`}
      data-stage-tools
      className="pointer-events-auto absolute z-2 flex h-8 items-center rounded-panel bg-raised px-1 text-tool text-ink shadow-pop"
      style={placeBeside(box, room, words ? WIDTH : 64)}
      onPointerDown={(event) => event.stopPropagation()}
      onDoubleClick={(event) => event.stopPropagation()}
    >
      <IconButton
        size="tool"
        label="Tell the agent about it"
        shortcut={showCombo('c')}
        onClick={() => commentOnChosen(film)}
      >
        <Icon name="comment" size={15} />
      </IconButton>
      {words && <TextLooks key={selection.handle} selection={selection} />}
      <DropdownMenu
        align="end"
        trigger={
          <IconButton size="tool" label="More">
            <Icon name="more" size={15} />
          </IconButton>
        }
      >
        {words && (
          <MenuItem icon={<Icon name="edit" />} onClick={onRetype}>
            Retype
          </MenuItem>
        )}
        <MenuItem
          icon={<Icon name="trash" />}
          tone="danger"
          shortcut={showCombo('Backspace')}
          onClick={() => edits.handleDomEditElementDelete(selection)}
        >
          Delete
        </MenuItem>
      </DropdownMenu>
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

/** Shown while they change, written when the hand lets go. */
function TextLooks({ selection }: { selection: DomEditSelection }) {
  const { edits, player, id } = useFilm();
  const [looks, setLooks] = useState(selection.computedStyles);
  const [families, setFamilies] = useState<string[]>([]);
  const family = firstFamily(looks['font-family'] ?? '');
  const colour = hexOf(looks.color ?? '');
  const waiting = useRef<ReturnType<typeof setTimeout>>(undefined);

  useEffect(() => () => clearTimeout(waiting.current), []);

  function show(property: string, value: string) {
    setLooks((now) => ({ ...now, [property]: value }));
    void player
      .link()
      ?.requestNewest(property, 'edit-element', { handle: selection.handle, styles: [[property, value]] });
  }
  function write(property: string, value: string) {
    show(property, value);
    void edits.handleDomStyleCommitForSelection(selection, { [property]: value });
  }

  return (
    <>
      <DropdownMenu
        onOpenChange={(open) => open && void readFontFamilies(id).then(setFamilies)}
        trigger={
          <button
            type="button"
            aria-label="Font"
            className="flex h-tool max-w-32 items-center gap-1 rounded-control px-2 font-strong text-ink-2 transition-colors hover:bg-hover hover:text-ink active:bg-press"
          >
            <span className="truncate">{family}</span>
            <Icon name="chevronDown" size={11} />
          </button>
        }
      >
        <MenuRadioGroup
          value={family}
          onChange={(chosen) => write('font-family', `"${chosen}"`)}
          options={[...new Set([family, ...families])].map((name) => ({ value: name, label: name }))}
        />
      </DropdownMenu>
      <span className="mx-[5px] h-4 w-px flex-none bg-line" />
      <NumberField
        label="Size"
        value={Math.round(Number.parseFloat(looks['font-size'] ?? '0'))}
        min={4}
        max={2_000}
        onPreview={(size) => show('font-size', `${size}px`)}
        onCommit={(size) => write('font-size', `${size}px`)}
        className="bg-transparent"
      />
      <Popover
        aria-label="Text colour"
        trigger={
          <IconButton size="tool" label="Text colour">
            <i className="size-[13px] rounded-full ring-[1.5px] ring-line-control" style={{ background: colour }} />
          </IconButton>
        }
      >
        <ColorWheel
          color={colour}
          onChange={(chosen) => {
            show('color', chosen);
            // The wheel tells every step of the hand; one step of the history is enough.
            clearTimeout(waiting.current);
            waiting.current = setTimeout(() => write('color', chosen), 400);
          }}
        />
      </Popover>
      <span className="mx-[5px] h-4 w-px flex-none bg-line" />
    </>
  );
}

const firstFamily = (list: string) => (list.split(',')[0] ?? '').trim().replaceAll(/^["']|["']$/g, '') || 'Font';
