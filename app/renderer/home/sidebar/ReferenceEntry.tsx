/*
 * Adds a separator and one item to a menu, which starts a video modelled on another, provided that
 * `neighbour` knows 'referenceVideos'.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import { neighbour } from '../../composer/neighbours.ts';
import { startReferenceVideo } from '../../composer/tools/referenceVideoStart.ts';

/** A film that moves like another one; where nobody can make it, it is not offered. */
export function ReferenceEntry() {
  // The separator is left out along with the item, so no line stands in the menu with nothing
  // below it.
  if (!neighbour('referenceVideos')) return null;
  return (
    <>
      <MenuSeparator />
      <MenuItem
        data-reference-entry="new_menu"
        icon={<Icon name="remix" />}
        onClick={() => void startReferenceVideo({}, 'new_menu')}
        className="py-1.5"
      >
        <span className="grid">
          <b className="font-strong">New from a video</b>
          <span className="text-ink-2">Recreate its motion in your brand</span>
        </span>
      </MenuItem>
    </>
  );
}
