import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';

/** Says that the words in the chat's box go to Zibbo, and not to the agent. */
export function ToGuideChip({ onBack }: { onBack: () => void }) {
  return (
    <span
      data-to-zibbo
      className="mr-auto ml-1 flex h-tool items-center rounded-pill bg-chosen pl-2.5 text-tool font-medium"
    >
      To Zibbo
      <IconButton
        size="tool"
        label="Back to prompting"
        shortcut="Esc"
        className="rounded-pill!"
        // The words keep the focus.
        onMouseDown={(event) => event.preventDefault()}
        onClick={onBack}
      >
        <Icon name="close" size={12} />
      </IconButton>
    </span>
  );
}
