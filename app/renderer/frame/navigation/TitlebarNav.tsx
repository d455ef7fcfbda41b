/*
 * Draws a toolbar whose two buttons move through the view history by -1 or 1, enabled by what
 * `useCanGo` reports.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { useKeyLabel } from '../personKeys.ts';
import { goThroughHistory, useCanGo } from './viewHistory.ts';

/** Back and forward through the views of this window; there once there is somewhere to go. */
export function TitlebarNav() {
  // Both hooks stay above the early return, as React needs the same hooks in the same order on
  // every render.
  const can = useCanGo();
  const keyLabel = useKeyLabel();
  // With one direction open both buttons show, the other disabled, so neither shifts.
  if (!can.back && !can.forward) return null;
  return (
    <div role="toolbar" aria-label="Navigation" data-titlebar-nav className="no-drag flex">
      <IconButton
        label="Back"
        shortcut={keyLabel('back')}
        disabled={!can.back}
        onClick={() => void goThroughHistory(-1)}
      >
        <Icon name="arrowLeft" />
      </IconButton>
      <IconButton
        label="Forward"
        shortcut={keyLabel('forward')}
        disabled={!can.forward}
        onClick={() => void goThroughHistory(1)}
      >
        <Icon name="arrowRight" />
      </IconButton>
    </div>
  );
}
