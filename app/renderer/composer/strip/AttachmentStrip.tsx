/*
 * Shows the files of a prompt as a row of numbered tiles, with a preview for the one that is
 * pointed at or focused. The caller owns the files: tiles report by key what was touched, opened
 * or removed, and change when new `items` arrive. `turnTo` is the one way in and out of the hot
 * state, so `open` and `remove` call it before they report. The preview is put together from the
 * item by `peekOf` and `detailsOf`, and `FilePreview` asks the server for the size.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Count } from '@vantora/kit/marks/Count.tsx';
import { clockDuration } from '@vantora/kit/marks/filmTime.ts';
import { SidewaysRow } from '@vantora/kit/pieces/SidewaysRow.tsx';
import { HoverCard } from '@vantora/kit/popups/HoverCard.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import { Tooltip } from '@vantora/kit/popups/Tooltip.tsx';
import { fileSize } from '@vantora/studio-contracts/fileSize.ts';
import { useEffect, useRef, useState } from 'react';
import { heldFile } from '../draft/fileCopies.ts';
import { kindIcons, kindNouns, pillFace } from '../prompt/pillFace.ts';
import type { PromptPlace } from '../prompt/promptPlace.ts';
import { referencesIn } from '../references/promptReference.ts';
import { isReadable, MediaPeek, type Peek } from './MediaPeek.tsx';
import { TileThumb, type StripItem } from './TileThumb.tsx';

interface AttachmentStripProps {
  items: readonly StripItem[];
  place: PromptPlace;
  size: 'chat' | 'home';
  /** The tile under the pointer or with the focus; its pill lights up. */
  onHot: (key: string | undefined) => void;
  /** For a tile whose pill opens something. */
  onOpen: (key: string) => void;
  onRemove: (key: string) => void;
  onAdd: () => void;
}

/**
 * Pixels, for both sides of a tile and of the button that adds one.
 */
const sizes = { chat: 48, home: 64 };
/** With more files than these, the row may have to scroll, so there is also a list of all. */
const FEW = 4;
/**
 * How long the pointer or focus must rest on a tile before its preview opens; sweeping along the
 * row opens none.
 */
const restMs = 350;

/** The files of a prompt, in the order of their numbers. */
export const stripItems = (words: string, place: PromptPlace): StripItem[] =>
  referencesIn(words)
    .map((reference) => pillFace(reference, place))
    .filter((face): face is StripItem => face.file !== undefined);

/** The files of a prompt as pictures, numbered like their pills among the words. */
export function AttachmentStrip({ items, onAdd, onHot, onOpen, onRemove, place, size }: AttachmentStripProps) {
  // The tile whose preview is open. It lags behind `onHot`, which is told at once.
  const [hot, setHot] = useState<{ key: string; anchor: HTMLElement }>();
  // A ref, because starting or stopping the timer needs no redraw.
  const resting = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(resting.current), []);
  // Looked up anew in each render, so a preview closes by itself when its file leaves `items`.
  const shown = items.find(({ key }) => key === hot?.key);

  // Without `next`, nothing is hot. Moving to another tile closes the open preview at once and
  // starts the wait again.
  function turnTo(next?: { key: string; anchor: HTMLElement }) {
    // Without this, the timer of a tile already left would still open its preview.
    clearTimeout(resting.current);
    onHot(next?.key);
    setHot(undefined);
    // `setTimeout` hands `next` on to `setHot` as its argument.
    if (next) resting.current = setTimeout(setHot, restMs, next);
  }
  function open(key: string) {
    turnTo();
    onOpen(key);
  }
  // The hot state goes first, so that neither a lit pill nor a pending preview is left behind for
  // a tile that disappears.
  function remove(key: string) {
    turnTo();
    onRemove(key);
  }

  // Within the map, `place` is the index and hides the prop of that name, so the first tile reads
  // 1; the hover card below gets the prop. The buttons in a tile are out of the tab order, as the
  // tile itself answers to the keys.
  return (
    <div data-attachment-strip className="min-w-0 flex-1">
      {items.length > FEW && <AllFiles items={items} onAdd={onAdd} onRemove={remove} />}
      <SidewaysRow label="Files in this prompt" earlier="Earlier files" later="More files">
        {items.map((item, place) => (
          <li
            key={item.key}
            tabIndex={0}
            data-tile={item.key}
            aria-label={`File ${place + 1}: ${item.name}`}
            className="group relative flex-none rounded-[8px] -outline-offset-2"
            onPointerEnter={({ currentTarget }) => turnTo({ key: item.key, anchor: currentTarget })}
            onFocus={({ currentTarget }) => turnTo({ key: item.key, anchor: currentTarget })}
            onPointerLeave={() => turnTo()}
            onBlur={() => turnTo()}
            onKeyDown={(event) => {
              if (event.key === 'Enter' && item.pressable) open(item.key);
              // Enter ends here too, after it has opened what can be opened.
              if (event.key !== 'Delete' && event.key !== 'Backspace') return;
              // Keeps the key from handlers further out, which would otherwise get the same Delete
              // or Backspace.
              event.stopPropagation();
              remove(item.key);
            }}
          >
            <TileThumb item={item} size={sizes[size]} />
            {item.pressable && (
              <button
                type="button"
                tabIndex={-1}
                aria-label={`Preview ${item.name}`}
                onClick={() => open(item.key)}
                className="absolute inset-0"
              />
            )}
            <b className={`figures pointer-events-none left-[3px] min-w-4 px-1 text-micro ${cornerLook}`}>
              {place + 1}
            </b>
            <button
              type="button"
              tabIndex={-1}
              aria-label={`Remove ${item.name}`}
              onClick={() => remove(item.key)}
              className={`right-[3px] w-4 opacity-0 transition-opacity group-hover:opacity-100 group-focus-visible:opacity-100 ${cornerLook}`}
            >
              <Icon name="close" size={11} />
            </button>
          </li>
        ))}
        <li className="flex-none">
          <Tooltip label="Add" shortcut="@">
            <button
              type="button"
              aria-label="Add"
              onClick={onAdd}
              className="grid place-items-center rounded-[8px] text-ink-2 inset-ring inset-ring-line-strong -outline-offset-2 transition-colors hover:bg-hover hover:text-ink active:bg-press"
              style={{ width: sizes[size], height: sizes[size] }}
            >
              <Icon name="plus" size={18} />
            </button>
          </Tooltip>
        </li>
      </SidewaysRow>
      {shown && (
        <HoverCard anchor={hot!.anchor} side="top" data-attachment-preview={shown.key}>
          <FilePreview key={shown.key} item={shown} place={place} />
        </HoverCard>
      )}
    </div>
  );
}

const cornerLook = 'absolute top-[3px] grid h-4 place-items-center rounded-[5px] bg-scrim-film leading-none text-film';

/**
 * Stands above the row from the fifth file on, which is why the count can always say "files".
 */
function AllFiles({ items, onAdd, onRemove }: Pick<AttachmentStripProps, 'items' | 'onAdd' | 'onRemove'>) {
  const [open, setOpen] = useState(false);
  const count = `${items.length} files`;
  return (
    <div className="figures flex items-center gap-2 pb-1 text-tool text-ink-2">
      {count}
      <Popover
        open={open}
        onOpenChange={setOpen}
        side="top"
        align="start"
        aria-label="Files in this prompt"
        className="flex max-h-[min(400px,var(--available-height))] w-[300px] flex-col p-2"
        trigger={<TextButton>Show all</TextButton>}
      >
        <header className="figures flex items-center justify-between pb-1 pl-1 text-ink-2">
          {count} in this prompt
          <Button
            size="tool"
            icon={<Icon name="plus" size={12} />}
            onClick={() => {
              // Closes the list before the caller starts adding.
              setOpen(false);
              onAdd();
            }}
          >
            Add
          </Button>
        </header>
        <ul className="overflow-y-auto">
          {items.map((item, place) => (
            <li key={item.key} className="flex items-center gap-2 rounded-control p-1 hover:bg-hover">
              <TileThumb item={item} size={36} />
              <span className="min-w-0 flex-1">
                <b title={item.name} className="block truncate font-strong">
                  {item.name}
                </b>
                <span className="figures text-ink-3">{detailsOf(item)}</span>
              </span>
              <Count>{place + 1}</Count>
              <IconButton size="tool" hint={false} label={`Remove ${item.name}`} onClick={() => onRemove(item.key)}>
                <Icon name="close" size={13} />
              </IconButton>
            </li>
          ))}
        </ul>
      </Popover>
    </div>
  );
}

/**
 * An undefined `bytes` falls back on the size of the held file. What is unknown drops out with its
 * separator, and so does a size of 0, but a count of 0 entries stays as "0 items".
 */
function detailsOf({ file: { entries, kind, seconds }, key }: StripItem, bytes = heldFile(key)?.size): string {
  const holds = entries !== undefined && `${entries} ${entries === 1 ? 'item' : 'items'}`;
  return [kindNouns[kind], clockDuration(seconds), holds, bytes && fileSize(bytes)].filter(Boolean).join(' · ');
}

/**
 * The caller keys this by file, so each one starts with its own size and never with that of the
 * file shown before.
 */
function FilePreview({ item, place }: { item: StripItem; place: PromptPlace }) {
  const { kind, src } = item.file;
  const [bytes, setBytes] = useState(heldFile(item.key)?.size);
  useEffect(() => {
    // Without an address, or with a `blob:` one, nothing is fetched and the size of the held file
    // stands.
    if (!src || src.startsWith('blob:')) return;
    // HEAD brings the headers without the content. A refused request leaves the size as it was; a
    // missing length becomes 0, which `detailsOf` leaves out.
    fetch(src, { method: 'HEAD' })
      .then(({ headers, ok }) => ok && setBytes(Number(headers.get('content-length'))))
      .catch(console.warn);
  }, [src]);
  return (
    <MediaPeek peek={{ ...peekOf(item, place), line: detailsOf(item, bytes) }}>
      {/^(?:project|repo|folder)$/.test(kind) && <p className="text-ink-3">Zibbo reads this folder</p>}
    </MediaPeek>
  );
}

/**
 * An image is its own picture, other kinds use the one from the item. `text` goes by the file's
 * name and not by its kind, and `sound` needs both a project and a path before it can point into
 * the project.
 */
function peekOf(item: StripItem, { project }: PromptPlace): Omit<Peek, 'line'> {
  const { file, name, picture } = item;
  const { kind, path, src } = file;
  return {
    title: name,
    icon: kindIcons[kind],
    brand: file.brand,
    picture: kind === 'image' ? src : picture,
    isOriginal: kind === 'image',
    video: kind === 'video' ? src : undefined,
    text: isReadable(name) ? src : undefined,
    sound: kind === 'audio' ? soundOf(item, project && path ? { projectId: project.id, path } : undefined) : undefined,
  };
}

/** Bytes. What is larger would take the page seconds to read. */
const LARGEST_HELD = 8e6;

function soundOf({ file: { src }, key }: StripItem, own: Peek['sound']): Peek['sound'] {
  // A file that is not held has no known size and counts as too large. Exactly 8,000,000 bytes
  // still pass.
  const isSmall = (heldFile(key)?.size ?? Infinity) <= LARGEST_HELD;
  // A sound of the project goes first, whatever its size; the limit concerns only those reached by
  // address.
  return own ?? (src && isSmall ? { address: src } : undefined);
}
