/*
 * A menu that says whom a camera shows: one of the named people, a wide shot or no one. The choice
 * goes out through `onPick` and comes back as `value`, which sets the check mark; the menu keeps
 * no choice itself. Where `onNudge` is given, two more items shift the picture by one frame and
 * leave the menu open, so three clicks on "Picture later" report 40 three times, 120 ms in all.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuGroup } from '@vantora/kit/popups/MenuGroup.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import type { CameraPick } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { ReactElement, ReactNode } from 'react';
import { Face } from './Face.tsx';

/** One picture of a camera with 25 a second. Milliseconds. */
const FRAME = 40;

interface CameraLabelMenuProps {
  project: Folder;
  camera: string;
  /**
   * The position in this list is the seat number that is picked, so its order must match the seats
   * of the project.
   */
  names: readonly string[];
  /**
   * Null is a choice and checks "No one"; undefined means no choice yet and checks nothing.
   */
  value: CameraPick | undefined;
  onPick: (pick: CameraPick) => void;
  trigger: ReactElement;
  /** Moves its pictures against the sound; milliseconds. */
  onNudge?: (by: number) => void;
}

/** Puts right whom a camera shows. */
export function CameraLabelMenu({ camera, names, onNudge, onPick, project, trigger, value }: CameraLabelMenuProps) {
  // Shared by people, 'wide' and null. `String` gives each a distinct key, such as "0", "wide" and
  // "null".
  const item = (pick: CameraPick, name: string, icon: ReactNode) => (
    <MenuItem key={String(pick)} icon={icon} onClick={() => onPick(pick)} aria-current={pick === value || undefined}>
      <span className="mr-auto">{name}</span>
      {pick === value && <Icon name="check" size={15} />}
    </MenuItem>
  );
  return (
    <DropdownMenu aria-label={`Who ${camera} shows`} trigger={trigger} className="w-50">
      <MenuGroup label={`Who ${camera} shows`}>
        {names.map((name, seat) =>
          item(seat, name, <Face project={project} seat={seat} name={name} size={20} className="-mx-0.5" />),
        )}
      </MenuGroup>
      <MenuSeparator />
      {item('wide', 'Wide', <Icon name="users" />)}
      {item(null, 'No one', <Icon name="personOff" />)}
      {onNudge && (
        <>
          <MenuSeparator />
          <MenuItem icon={<Icon name="arrowLeft" />} closeOnClick={false} onClick={() => onNudge(-FRAME)}>
            Picture earlier
          </MenuItem>
          <MenuItem icon={<Icon name="arrowRight" />} closeOnClick={false} onClick={() => onNudge(FRAME)}>
            Picture later
          </MenuItem>
        </>
      )}
    </DropdownMenu>
  );
}
