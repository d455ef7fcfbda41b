/*
 * Draws looks as a radio group of tiles and moves through them by keyboard. The chosen look
 * belongs to the caller: a click or an arrow key reports a pick through onPick, and the tile is
 * marked once the new chosen id comes back. Pointer and focus both report through onHover, which
 * gets null when the pointer leaves the grid.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useRef, type KeyboardEvent } from 'react';
import type { PickedLook } from './pickedLook.ts';
import { useSpecimenFont } from './specimenFonts.ts';

/**
 * Up and down move by 3 to match the three columns of the grid below.
 */
const steps: Record<string, number> = { ArrowRight: 1, ArrowLeft: -1, ArrowDown: 3, ArrowUp: -3 };

interface LookGridProps {
  looks: readonly PickedLook[];
  chosen: string | undefined;
  onPick: (look: PickedLook) => void;
  /** What the pointer or the focus is on. */
  onHover: (look: PickedLook | null) => void;
}

/** Three in a row; the arrows pick at once, and go round. */
export function LookGrid({ chosen, looks, onHover, onPick }: LookGridProps) {
  const grid = useRef<HTMLDivElement>(null);
  // The one tile that Tab reaches. Where chosen is undefined or not among these looks, findIndex
  // gives -1 and the first tile takes its place; otherwise no tile could be reached by Tab.
  const stop = Math.max(
    0,
    looks.findIndex(({ id }) => id === chosen),
  );

  function onKeyDown(event: KeyboardEvent) {
    const step = steps[event.key];
    const tiles = [...grid.current!.querySelectorAll<HTMLElement>('[role=radio]')];
    const at = tiles.indexOf(event.target as HTMLElement);
    // Other keys keep their usual effect. An empty grid has no tile to find, so the remainder by
    // looks.length is never taken with 0.
    if (!step || at < 0) return;
    event.preventDefault();
    // A website's looks may be fewer than a row.
    const next = (((at + step) % looks.length) + looks.length) % looks.length;
    onPick(looks[next]!);
    // Tiles are drawn in the order of looks, so one index serves both. Focus also fires the tile's
    // onFocus, which reports the look as hovered after it was picked.
    tiles[next]!.focus();
  }

  return (
    <div
      ref={grid}
      role="radiogroup"
      aria-label="Looks"
      onKeyDown={onKeyDown}
      onPointerLeave={() => onHover(null)}
      className="grid grid-cols-3 gap-x-2.5 gap-y-3"
    >
      {looks.map((look, at) => (
        <LookTile
          key={look.id}
          look={look}
          isChosen={look.id === chosen}
          takesTab={at === stop}
          onPick={() => onPick(look)}
          onHover={() => onHover(look)}
        />
      ))}
    </div>
  );
}

interface LookTileProps {
  look: PickedLook;
  isChosen: boolean;
  takesTab: boolean;
  onPick: () => void;
  onHover: () => void;
}

function LookTile({ isChosen, look, onHover, onPick, takesTab }: LookTileProps) {
  const { color, family, ground, name, site, swatch } = look;
  const { fontFamily } = useSpecimenFont(family);
  return (
    <button
      type="button"
      role="radio"
      aria-checked={isChosen}
      aria-label={site ? `${name}, from ${site.domain}` : name}
      tabIndex={takesTab ? 0 : -1}
      onClick={onPick}
      onPointerEnter={onHover}
      onFocus={onHover}
      className="group min-w-0 text-left text-tool outline-none"
    >
      <span
        className={`relative mb-1 grid aspect-16/10 place-items-center overflow-hidden rounded-clip ${isChosen ? 'outline-2 outline-offset-2 outline-focus' : 'outline-offset-2 outline-focus group-focus-visible:outline-2'}`}
        style={{ background: ground }}
      >
        <span
          className="max-w-full truncate px-1.5 text-[21px] leading-tight font-semibold transition-[scale] duration-(--time-move) group-hover:scale-105"
          style={{ fontFamily, color, textShadow: '0 1px 6px rgb(0 0 0 / 0.28)' }}
        >
          {name}
        </span>
        {isChosen && (
          <span className="absolute top-1.5 right-1.5 grid size-[18px] place-items-center rounded-full bg-film text-on-film">
            <Icon name="check" size={12} />
          </span>
        )}
      </span>
      <span className="flex items-center gap-1.5">
        <span className={`truncate ${isChosen ? 'font-strong text-ink' : 'text-ink-2'}`}>{site?.domain ?? name}</span>
        <span className="flex flex-none gap-[3px]" aria-hidden>
          {swatch.slice(0, 5).map((one) => (
            <i
              key={one}
              className="size-2 rounded-full inset-ring inset-ring-line-strong"
              style={{ background: one }}
            />
          ))}
        </span>
      </span>
    </button>
  );
}
