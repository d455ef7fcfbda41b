import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { IconName } from '@vantora/kit/icons/icons.data.ts';
import type { ReactNode } from 'react';
import { useColumnButton } from './sideColumn.ts';

interface ColumnButtonProps {
  /** Of the panel that it opens and closes. */
  column: string;
  icon: IconName;
  /** What is opened, as in "the script"; without it the button is called by its words. */
  opens?: string;
  /** Before it opens or closes. */
  onToggle?: (isOpen: boolean) => void;
  children: ReactNode;
}

/** In the project's top bar: a panel in the media's place beside the film. */
export function ColumnButton({ children, column, icon, onToggle, opens }: ColumnButtonProps) {
  const { blocked, isOpen, toggle } = useColumnButton(column);
  return (
    <Button
      kind="plain"
      data-folds={column}
      aria-expanded={isOpen}
      aria-pressed={isOpen}
      aria-label={opens && `${isOpen ? 'Close' : 'Open'} ${opens}`}
      icon={<Icon name={icon} size={15} />}
      blocked={blocked}
      onClick={() => {
        onToggle?.(isOpen);
        toggle();
      }}
    >
      {children}
    </Button>
  );
}
