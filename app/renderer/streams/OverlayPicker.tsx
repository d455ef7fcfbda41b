/*
 * Draws a horizontal listbox of looks: one option for the automatic choice, then one for each
 * entry of the catalog. It keeps no choice of its own: the picked id comes in as a prop, a click
 * reports another through onPick, and the mark moves once the caller passes that id back. The
 * automatic option shows a small grid of four looks in place of a single picture.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useRoving } from '@vantora/kit/surfaces/useRoving.ts';
import { CATALOG } from '@vantora/studio-contracts/streams/overlays.data.ts';
import type { ReactNode } from 'react';

/**
 * Vite resolves this at build time. With eager and the url query it is a plain map from file path
 * to image address, so a catalog id has a picture only if a webp of the same name lies in the
 * looks folder.
 */
const pictures = import.meta.glob<string>('./looks/*.webp', { eager: true, import: 'default', query: '?url' });
const pictureOf = (id: string) => pictures[`./looks/${id}.webp`];
const some = ['A1', 'B1', 'C2', 'D3'];

/** The looks of clips. "Auto" gives each clip of a stream another one. */
export function OverlayPicker({ onPick, picked }: { picked: string; onPick: (id: string) => void }) {
  const roving = useRoving<HTMLDivElement>('horizontal');
  // Only the picked option is given tabIndex 0, the others -1, so Tab stops once at the list and
  // not at each look. Focus scrolls an option into view, because the row can be wider than the
  // panel.
  const option = (id: string, name: string, picture: ReactNode) => {
    const isPicked = picked === id;
    return (
      <button
        key={id}
        type="button"
        role="option"
        aria-selected={isPicked}
        data-rove={isPicked ? 'here' : ''}
        tabIndex={isPicked ? 0 : -1}
        onClick={() => onPick(id)}
        onFocus={({ currentTarget }) => currentTarget.scrollIntoView({ block: 'nearest', inline: 'nearest' })}
        className={`group flex w-[52px] flex-none flex-col items-center gap-1 rounded-clip text-micro ${isPicked ? 'font-strong text-ink' : 'text-ink-3 hover:text-ink'}`}
      >
        <span
          className={`relative block h-[71px] w-10 overflow-hidden rounded-[5px] bg-sunk ${isPicked ? 'outline-2 outline-offset-[1.5px] outline-ink' : ''}`}
        >
          {picture}
        </span>
        <span className="flex max-w-full items-center gap-0.5">
          {isPicked && <Icon name="check" size={11} />}
          <span className="cut-tight truncate">{name}</span>
        </span>
      </button>
    );
  };
  const still = (id: string) => <img src={pictureOf(id)} alt="" className="size-full object-cover" />;
  return (
    <div
      {...roving}
      role="listbox"
      aria-label="Look of the clips"
      className="ml-4 flex max-w-[calc(100%-16px)] gap-1 overflow-x-auto p-1 [scrollbar-width:thin]"
    >
      {option(
        'auto',
        'Auto',
        <span className="grid size-full grid-cols-2 gap-px">
          {some.map((id) => (
            <img key={id} src={pictureOf(id)} alt="" className="size-full object-cover" />
          ))}
        </span>,
      )}
      {CATALOG.map(({ id, name }) => option(id, name, still(id)))}
    </div>
  );
}
