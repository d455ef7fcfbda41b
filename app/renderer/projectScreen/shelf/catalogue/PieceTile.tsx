/*
 * Draws one catalogue piece as a button with a still picture, a live preview while it is looked
 * at, and a menu of actions. A block goes into the film and other types go to the chat, a choice
 * made once in `use` and followed by the label, icon and dragging. Stills that are not known yet
 * are requested through one queue shared by all tiles. The button to retry a failed preview relies
 * on the `useLookedAt` store and not on the tile's own small player.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Badge } from '@vantora/kit/marks/Badge.tsx';
import { PictureTile } from '@vantora/kit/pieces/PictureTile.tsx';
import { ContextMenu } from '@vantora/kit/popups/ContextMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { useReducedMotion } from '@vantora/kit/surfaces/useReducedMotion.ts';
import { BLOCK_DRAG } from '@vantora/studio-contracts/dragTypes.ts';
import { useEffect, useRef, useState } from 'react';
import { CatalogPiece, type PieceStatus } from '../../../player/CatalogPiece.tsx';
import { catalogStillAddress } from '../../../player/catalogAddress.ts';
import { useLookedAt } from '../../../studio/store/lookedAt.ts';
import { inSight } from '../useAskedItem.ts';
import { lookAgain } from './usePieces.ts';
import { keepStill, type Piece } from './useBlockCatalog.ts';

interface PieceTileProps {
  piece: Piece;
  isInVideo: boolean;
  isInChat: boolean;
  /** The pointer or the focus rests on it. */
  isLookedAt: boolean;
  /** Another part of the page has led here. */
  isAsked: boolean;
  /**
   * Null ends the look, and `by` tells whether the pointer or the focus began or ended it.
   */
  onLook: (piece: Piece | null, by: 'pointer' | 'focus') => void;
  /** Why nothing can be added now. */
  refused: string | null;
  onAdd: (piece: Piece) => void;
  onUseInChat: (piece: Piece) => void;
}

/** One press brings it into the film, or into the chat where only an agent can build it in. */
export function PieceTile(props: PieceTileProps) {
  const { isAsked, isInChat, isInVideo, isLookedAt, onAdd, onLook, onUseInChat, piece, refused } = props;
  const { description, name, title, type } = piece;
  const isBlock = type === 'block';
  const still = useStill(piece);
  // A piece that is in both places shows only 'In video'; one in neither gets false and so no
  // badge.
  const badge = isInVideo ? 'In video' : isInChat && 'In chat';
  // `aria-disabled` does not stop a click, so a press on a refused block still reaches `onAdd`.
  const use = () => (isBlock ? onAdd(piece) : onUseInChat(piece));
  const tile = (
    <button
      ref={isAsked ? inSight : undefined}
      type="button"
      data-rove=""
      data-piece={name}
      draggable={isBlock && refused === null}
      aria-label={isBlock ? `Add ${title}` : `Use ${title} in chat`}
      aria-disabled={(isBlock && refused !== null) || undefined}
      title={(isBlock && refused) || description}
      onClick={use}
      onDragStart={(event) => {
        // The drop target gets the name alone, under a type of its own by which it can tell a
        // piece from other drags.
        event.dataTransfer.setData(BLOCK_DRAG, name);
        event.dataTransfer.effectAllowed = 'copy';
        // The browser sends no pointer moves during a drag, so the look has to end here.
        onLook(null, 'pointer');
      }}
      onPointerMove={({ pointerType }) => pointerType === 'mouse' && onLook(piece, 'pointer')}
      onFocus={({ currentTarget }) => currentTarget.matches(':focus-visible') && onLook(piece, 'focus')}
      onBlur={() => onLook(null, 'focus')}
      className="group/piece block w-full text-left hover:text-ink focus-visible:text-ink"
    >
      <PictureTile
        src={still.at === 'there' ? still.address : undefined}
        state={still.at === 'making' ? 'making' : 'there'}
        chosen={isAsked}
        className="mb-[3px] aspect-video"
        topLeft={
          badge && (
            <Badge tone="picture" className="-m-0.5 h-[15px]! rounded-[4px]! px-1! text-[10px]!">
              {badge}
            </Badge>
          )
        }
      >
        {still.at === 'none' && !isLookedAt && (
          <span className="grid size-full place-items-center">
            <Icon name="catalog" size={18} />
          </span>
        )}
        {isLookedAt && <LiveTile name={name} />}
        <span className="absolute right-1 bottom-1 flex h-5 items-center gap-1 rounded-pill bg-scrim-film px-2 text-micro text-film opacity-0 transition-opacity group-hover/piece:opacity-100 group-focus-visible/piece:opacity-100 group-aria-disabled/piece:hidden">
          <Icon name={isBlock ? 'plus' : 'chat'} size={12} />
          {isBlock ? 'Add' : 'Use in chat'}
        </span>
      </PictureTile>
      <span className="block truncate leading-[15px]">{title}</span>
    </button>
  );
  return (
    <ContextMenu
      aria-label={`Actions for ${title}`}
      trigger={
        <div className="relative">
          {tile}
          {isLookedAt && <LookAgain />}
        </div>
      }
    >
      {isBlock && (
        <MenuItem disabled={refused !== null} onClick={() => onAdd(piece)}>
          Add at the playhead
        </MenuItem>
      )}
      <MenuItem onClick={() => requestAnimationFrame(() => onUseInChat(piece))}>Use in chat</MenuItem>
    </ContextMenu>
  );
}

/** Lies over the tile of what cannot be shown: the tile itself would add it. */
function LookAgain() {
  // The store has one flag for the piece being looked at, so the tile draws this only while
  // `isLookedAt` holds. It is a sibling of the tile because a button may not contain another.
  const hasFailed = useLookedAt((looked) => looked.hasFailed);
  return (
    hasFailed && (
      <button
        type="button"
        tabIndex={-1}
        onClick={lookAgain}
        className="absolute inset-x-1 top-1 rounded-clip bg-scrim-film px-1.5 py-0.5 text-left text-micro text-film"
      >
        Preview unavailable. Retry
      </button>
    )
  );
}

/** It moves under the pointer; a hairline tells how far it has come. The still shows until it does. */
function LiveTile({ name }: { name: string }) {
  const line = useRef<HTMLElement>(null);
  // Everything but 'ready' keeps the preview transparent, so the still remains in sight while it
  // loads and also after an error.
  const [status, setStatus] = useState<PieceStatus>('loading');
  // The large one plays already.
  if (useReducedMotion()) return null;
  return (
    <span
      data-preview-status={status}
      className="absolute inset-0 transition-opacity duration-150 not-data-[preview-status=ready]:opacity-0"
    >
      <CatalogPiece
        name={name}
        onSettled={setStatus}
        onTime={(time, duration) => {
          line.current!.style.scale = `${duration > 0 ? time / duration : 0} 1`;
        }}
      />
      <i ref={line} className="absolute inset-x-0 bottom-0 h-0.5 origin-left bg-accent" style={{ scale: '0 1' }} />
    </span>
  );
}

/** They are made one at a time anyway, and a page that asks for all at once can ask for nothing else meanwhile. */
let lastStill: Promise<unknown> = Promise.resolve();

/**
 * 'making' covers the wait in the queue as well as the request itself; 'none' makes the tile show
 * an icon.
 */
type Still = { at: 'making' | 'none' } | { at: 'there'; address: string };

/** The item's picture; it is made the first time that somebody sees the tile. */
function useStill({ name, still }: Piece): Still {
  // Undefined means not known yet, null that there is no still, and a string is the key of one.
  // The prop only gives the first value; later ones come from the effect.
  const [made, setMade] = useState<string | null | undefined>(still);
  useEffect(() => {
    // A known null is an answer too, so such a piece is not asked for again here.
    if (still !== undefined) return undefined;
    let isGone = false;
    // Each tile hangs its request on the end of the chain and becomes the new end. With three
    // tiles mounted together, the third asks only after the first two have their answers.
    lastStill = lastStill.then(async () => {
      // A tile that went away while it queued gives up its turn without a request.
      if (isGone) return;
      // A failure becomes null. Left as a rejection, it would pass down the chain and the requests
      // queued behind it would be skipped.
      const key = await desktop.catalog.still(name).catch(() => null);
      // The key is kept even if the tile has gone meanwhile, so the finished work is not lost;
      // only the tile's own state is left alone then.
      if (key !== null) keepStill(name, key);
      if (!isGone) setMade(key);
    });
    // Runs when the tile goes or its piece changes; a request already sent is not cancelled, but
    // its answer no longer reaches this state.
    return () => {
      isGone = true;
    };
  }, [name, still]);
  if (made === undefined) return { at: 'making' };
  return made === null ? { at: 'none' } : { at: 'there', address: catalogStillAddress(name, made) };
}
