/*
 * Draws the controls that lie over a project's card: pin, archive and a menu, and apart from them
 * the sound button of a running preview. The card decides when `CardButtons` is there and owns
 * whether its menu is open. A click from the keyboard has `detail` 0 and goes through `actByKey`,
 * which looks after the focus; a click of the pointer acts on the project directly.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { classNames } from '@vantora/kit/classNames.ts';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { MouseEvent } from 'react';
import { actOnProject, useRenaming } from '../projects/projectActions.ts';
import { ProjectMenuItems } from '../projects/ProjectMenuItems.tsx';
import { cardKeys, type CardAct } from './cardKeys.ts';
import { toggleTileSound, useHoveredTile } from './hoveredTile.ts';

/**
 * For buttons that lie on a film's picture. The exclamation marks let these classes win over the
 * button's own look.
 */
const onPicture = 'rounded-full! bg-scrim-film! text-film!';

/**
 * `hasMenu` and `setMenu` come from the card because a right click on it opens the same menu, and
 * because an open menu has to keep these buttons in place after the pointer has left.
 */
interface CardButtonsProps {
  project: RecentProject;
  isRow: boolean;
  hasMenu: boolean;
  setMenu: (open: boolean) => void;
  actByKey: CardAct;
}

/** What is done to a project often, and the menu with all the rest. */
export function CardButtons({ actByKey, hasMenu, isRow, project, setMenu }: CardButtonsProps) {
  // `archived` and `pinned` may be absent and then count as false. An archived project can be
  // restored but not pinned; one whose folder is gone gets neither button, only the menu.
  const { archived = false, folderGone, name, pinned = false } = project;
  // In a row the buttons share one raised strip, so they need no backing of their own.
  const look = isRow ? undefined : onPicture;
  /** The pointer has no focus to lose, and the list stays where it is. */
  const press = (act: 'pin' | 'archive') => (event: MouseEvent) =>
    event.detail === 0 ? actByKey(act, project) : void actOnProject(act, project);
  return (
    <span
      className={classNames(
        'absolute flex',
        isRow ? 'right-1.5 gap-0.5 rounded-control bg-raised p-0.5 shadow-pop' : 'top-1.5 right-1.5 gap-1',
      )}
    >
      {!archived && !folderGone && (
        <IconButton
          size="tool"
          label={`${pinned ? 'Unpin' : 'Pin'} ${name}`}
          shortcut={cardKeys.pin}
          on={pinned}
          className={look}
          onClick={press('pin')}
        >
          <Icon name={pinned ? 'unpin' : 'pin'} size={14} />
        </IconButton>
      )}
      {!folderGone && (
        <IconButton
          size="tool"
          label={`${archived ? 'Restore' : 'Archive'} ${name}`}
          shortcut={cardKeys.archive}
          className={look}
          onClick={press('archive')}
        >
          <Icon name={archived ? 'undo' : 'archive'} size={14} />
        </IconButton>
      )}
      <DropdownMenu
        align="end"
        aria-label={`Actions for ${name}`}
        open={hasMenu}
        onOpenChange={setMenu}
        // A name that is being typed keeps the focus: without it the typing ends.
        finalFocus={() => useRenaming.getState().path === null}
        trigger={
          <IconButton data-card-menu size="tool" label={`Actions for ${name}`} hint={false} className={look}>
            <Icon name="more" size={14} />
          </IconButton>
        }
      >
        <ProjectMenuItems as="tile" project={project} />
      </DropdownMenu>
    </span>
  );
}

/** While the tile's film runs. */
export function TileSoundButton({ tile }: { tile: string }) {
  // Undefined unless this very tile is hovered and its film plays; otherwise the sound's state.
  // Because the selector folds all other cases into undefined, a change at another tile does not
  // redraw this one.
  const muted = useHoveredTile((hovered) => (hovered.tile === tile && hovered.plays ? hovered.muted : undefined));
  if (muted === undefined) return null;
  return (
    <span className="absolute bottom-[29px] left-1.5">
      <IconButton size="tool" label={muted ? 'Sound on' : 'Mute'} className={onPicture} onClick={toggleTileSound}>
        <Icon name={muted ? 'volumeMuted' : 'volumeOn'} size={14} />
      </IconButton>
    </span>
  );
}
