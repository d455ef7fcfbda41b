/*
 * A toggle for whether a click on a clip also selects its linked half, with a context menu on the
 * same button for showing out-of-sync marks. Both settings live in the studio store, so other
 * parts of the timeline can read them. The button is there only while some clip in the film has a
 * link.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { CheckboxMenuItem } from '@vantora/kit/popups/CheckboxMenuItem.tsx';
import { ContextMenu } from '@vantora/kit/popups/ContextMenu.tsx';
import { Tooltip } from '@vantora/kit/popups/Tooltip.tsx';
import { isMac } from '../../frame/platform.ts';
import { useStudio } from '../../studio/store/studioStore.ts';

/** Stands among the tools of a film whose clips have halves: a picture and its own sound. */
export function LinkedSelection() {
  // The selector gives a plain boolean, so edits to clips render this anew only when the first
  // link appears or the last one goes.
  const hasLinks = useStudio(({ elements }) => elements.some(({ linkId }) => linkId !== undefined));
  const on = useStudio((studio) => studio.linkedSelection);
  const marked = useStudio((studio) => studio.syncIndicatorsVisible);
  // Stands after all the hooks, which React needs to run in the same order on each render.
  if (!hasLinks) return null;
  const words = on
    ? `Linked Selection on: a click selects both halves (${isMac ? '⌥' : 'Alt'}-click for one)`
    : 'Linked Selection off: a click selects one clip';
  // The span gives the context menu one element of its own to open from, around the tooltip and
  // the button.
  return (
    <ContextMenu
      aria-label="Linked clips"
      trigger={
        <span className="flex">
          <Tooltip label={words} lines={2}>
            <IconButton
              label="Linked Selection"
              hint={false}
              on={on}
              onClick={() => useStudio.setState({ linkedSelection: !on })}
            >
              <Icon name="link" />
            </IconButton>
          </Tooltip>
        </span>
      }
    >
      <CheckboxMenuItem
        closeOnClick
        checked={marked}
        onCheckedChange={(next) => useStudio.setState({ syncIndicatorsVisible: next })}
      >
        Show out-of-sync indicators
      </CheckboxMenuItem>
    </ContextMenu>
  );
}
