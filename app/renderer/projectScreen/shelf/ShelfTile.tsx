/*
 * Draws one file of the shelf: its picture, name and buttons, and the menu and rename box that
 * belong to it. What is done to the file goes out through `actions`, and the tile keeps only
 * whether a mouse rests on it, which starts the moving preview. A missing file takes another path:
 * its picture leads to finding it again, and it has no menu, no drag and no chat button.
 */
import { CutName } from '@vantora/kit/marks/CutName.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { PlayPauseIcon } from '@vantora/kit/icons/PlayPauseIcon.tsx';
import { useReducedMotion } from '@vantora/kit/surfaces/useReducedMotion.ts';
import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import { memo, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { MediaMenu } from '../../chat/files/MediaMenu.tsx';
import { FindMissing } from '../../media/FindMissing.tsx';
import { MediaPicture } from '../../media/MediaPicture.tsx';
import { MediaRenameBox } from '../../media/MediaRenameBox.tsx';
import { useTileSound } from '../../media/tileSound.ts';
import { useFileAddress } from '../../studio/frameToken.ts';
import type { ShelfActions } from './shelfActions.ts';
import { TranscriptStatus } from './TranscriptStatus.tsx';
import type { TranscriptWait } from './transcriptWaits.ts';

export interface ShelfItemProps {
  item: ListedMedia;
  project: { id: string; path: string };
  actions: ShelfActions;
  /** It just came in. */
  arrived: boolean;
  chosen: boolean;
  renaming: boolean;
  /** It takes the focus once it is drawn. */
  takesFocus: boolean;
  /** The name in the project that is most like its own. */
  beside: string | undefined;
  /** Its words are on their way. */
  wait: TranscriptWait | undefined;
}

/**
 * The description goes on a second line, and an empty one leaves no blank line behind. A missing
 * file tells its whole path, so that one knows where it was.
 */
export const hoverOf = ({ description, missing, name, path }: ListedMedia) =>
  missing ? `${path} is not there. Press to find it.` : [name, description].filter(Boolean).join('\n');

/**
 * The reason for blocking is a sentence to show, and null means that removal is allowed. A file
 * that the film uses even once is blocked.
 */
export const removalOf = ({ path, usedCount }: ListedMedia, { remove }: ShelfActions) => ({
  onRemove: () => remove(path),
  blocked: usedCount > 0 ? 'The film uses it. Delete its clips first.' : null,
});

/**
 * Memoised: a tile is drawn again only when one of its props changes by identity. `item` and
 * `actions` therefore have to stay the same objects while nothing about them is new.
 */
export const ShelfTile = memo(function ShelfTile(props: ShelfItemProps) {
  const { actions, arrived, beside, chosen, item, project, renaming, takesFocus, wait } = props;
  const { kind, missing, name, path } = item;
  const { hover, rests } = useRestingPointer();
  // A file that just came in is marked in the same way as a chosen one.
  const picture = (
    <MediaPicture
      item={item}
      projectId={project.id}
      plays={rests}
      corner={wait && <TranscriptStatus short wait={wait} />}
      chosen={arrived || chosen}
      className="mb-[3px] aspect-16/10 -outline-offset-2!"
    />
  );
  const whole = useRef<HTMLDivElement>(null);
  // The first button in the tile is the one around its picture. During a rename the focus is left
  // to the name box, and the effect runs again when `renaming` ends. As a layout effect it runs
  // before the browser paints.
  useLayoutEffect(() => {
    if (takesFocus && !renaming) whole.current!.querySelector('button')?.focus();
  }, [takesFocus, renaming]);
  // A missing file cannot be dragged, as there is nothing to put into the film.
  const tile = (
    <div draggable={!missing} title={hoverOf(item)} onDragStart={(event) => actions.drag(event, path, item)}>
      {missing ? (
        <FindMissing item={item} project={project}>
          <button type="button" aria-label={`Find ${name}`} className="block w-full text-left">
            {picture}
          </button>
        </FindMissing>
      ) : (
        <div className="@container relative" {...hover}>
          <button
            type="button"
            data-opens
            aria-label={`Show ${name}${chosen ? ', selected' : ''}`}
            onClick={({ shiftKey }) => actions.open(item, shiftKey)}
            className="block w-full text-left"
          >
            {picture}
          </button>
          {kind === 'audio' && <SoundButton item={item} projectId={project.id} />}
          {!renaming && (
            <button
              type="button"
              aria-label={`Add ${name} to chat`}
              title={`Add ${name} to chat`}
              onClick={() => actions.use(item)}
              className={`${tileButton} right-1`}
            >
              <Icon name="plus" size={12} />
              <span className="hidden pr-0.5 @min-[140px]:inline">Chat</span>
            </button>
          )}
        </div>
      )}
      {!renaming && <CutName name={name} beside={beside} className="leading-[15px]" />}
    </div>
  );
  // `data-shelf-item` carries the path, so the tile can be told from the outside. A missing file
  // is drawn without the menu around it.
  return (
    <div ref={whole} data-shelf-item={path} data-wide={renaming || undefined} className="text-micro text-ink-2">
      {missing ? (
        tile
      ) : (
        <MediaMenu
          path={path}
          removal={removalOf(item, actions)}
          onShow={() => actions.view(item)}
          onRename={() => actions.rename(path)}
          moving={{
            // Asked for through a function, so the places are worked out when they are wanted and
            // not for each tile that is drawn.
            folders: () => actions.placesFor(path, false),
            onMove: (folder) => actions.move(path, folder, false),
          }}
        >
          {tile}
        </MediaMenu>
      )}
      {renaming && (
        <MediaRenameBox projectId={project.id} path={path} onDone={(now, byKey) => actions.renamed(path, now, byKey)} />
      )}
    </div>
  );
});

/** Milliseconds: a pointer on its way over the shelf starts no film. */
const REST = 250;

/**
 * Tells when a mouse has stayed on the tile for `REST` milliseconds. Leaving sooner cancels the
 * timer, so `rests` never becomes true for a pointer passing by.
 */
function useRestingPointer() {
  const calm = useReducedMotion();
  const [rests, setRests] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // A tile can be scrolled away while the timer runs, so the timer ends with it.
  useEffect(() => () => clearTimeout(timer.current), []);
  const hover = {
    onPointerEnter({ pointerType }: { pointerType: string }) {
      // Touch and pen do not hover, and whoever asks for reduced motion gets no moving preview.
      // The last argument of `setTimeout` is passed on, so this calls `setRests(true)`.
      if (pointerType === 'mouse' && !calm) timer.current = setTimeout(setRests, REST, true);
    },
    onPointerLeave() {
      // Clearing a timer that has run, or was never set, does nothing, so no check is needed.
      clearTimeout(timer.current);
      setRests(false);
    },
  };
  return { hover, rests };
}

/**
 * Unseen until the picture is hovered, the button has keyboard focus, or its sound plays. The last
 * keeps the pause button in sight after the pointer has gone.
 */
const tileButton =
  'absolute bottom-1 flex h-5 min-w-5 items-center justify-center gap-0.5 rounded-pill bg-scrim-film px-1 text-micro text-film opacity-0 transition-opacity group-hover/media:opacity-100 focus-visible:opacity-100 data-playing:opacity-100';

/**
 * A component of its own, so that the sound hook runs only for audio files, and play and pause
 * redraw this button and not the whole tile.
 */
function SoundButton({ item: { name, path }, projectId }: { item: ListedMedia; projectId: string }) {
  const { playing, toggle } = useTileSound(useFileAddress(projectId)(path));
  return (
    <button
      type="button"
      aria-label={`${playing ? 'Pause' : 'Play'} ${name}`}
      data-playing={playing || undefined}
      onClick={toggle}
      className={`${tileButton} left-1`}
    >
      <PlayPauseIcon playing={playing} />
    </button>
  );
}
