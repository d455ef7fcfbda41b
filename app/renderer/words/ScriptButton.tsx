import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useColumnButton } from '../studio/layout/sideColumn.ts';

export function ScriptButton() {
  const { isOpen, blocked, toggle } = useColumnButton('script');
  return (
    <Button
      kind="plain"
      data-folds="script"
      aria-expanded={isOpen}
      aria-pressed={isOpen}
      aria-label={isOpen ? 'Close the script' : 'Open the script'}
      icon={<Icon name="script" size={15} />}
      blocked={blocked}
      onClick={toggle}
    >
      Script
    </Button>
  );
}
