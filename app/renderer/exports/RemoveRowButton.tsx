import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';

/** A row goes with the press of this button. Whoever pressed it by key goes on from what follows the rows. */
export function RemoveRowButton({ label, onPress }: { label: string; onPress: () => Promise<unknown> }) {
  return (
    <IconButton
      label={label}
      size="tool"
      onClick={({ currentTarget }) => {
        if (currentTarget.matches(':focus-visible'))
          document.querySelector<HTMLElement>('[data-export-foot] button')?.focus();
        void onPress();
      }}
    >
      <Icon name="close" size={14} />
    </IconButton>
  );
}
