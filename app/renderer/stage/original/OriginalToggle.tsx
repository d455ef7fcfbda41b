/*
 * Draws a button from what `useOriginal` gives, and nothing where it gives none. Both the state
 * and the action come from that hook, so the button holds no state itself.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useOriginal } from './original.ts';

/** Shows and hides the video that the film follows. */
export function OriginalToggle() {
  const original = useOriginal();
  if (!original) return null;
  const { isShown, toggle } = original;
  return (
    <IconButton
      size="tool"
      label={isShown ? 'Hide original' : 'Show original'}
      on={isShown}
      onClick={toggle}
      className="in-[:fullscreen]:hidden"
    >
      <Icon name={isShown ? 'eyeOff' : 'eye'} size={15} />
    </IconButton>
  );
}
