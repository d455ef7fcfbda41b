import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { useEffect, useRef, useState, type FocusEvent, type ReactNode } from 'react';

/** A list that scrolls under the pointer draws no buttons on its way. */
const restMs = 150;

/** A row shows its buttons while the pointer or the focus is on it, or its menu is open. */
export function useLit() {
  const [isUnderPointer, setUnderPointer] = useState(false);
  const resting = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(resting.current), []);
  const [hasFocus, setFocus] = useState(false);
  const [hasMenu, setMenu] = useState(false);
  return {
    hasMenu,
    isLit: isUnderPointer || hasFocus || hasMenu,
    onMenu: setMenu,
    row: {
      onPointerEnter: () => {
        resting.current = setTimeout(() => setUnderPointer(true), restMs);
      },
      onPointerLeave: () => {
        clearTimeout(resting.current);
        setUnderPointer(false);
      },
      onFocus: ({ target }: FocusEvent) => target.matches(':focus-visible') && setFocus(true),
      onBlur: ({ currentTarget, relatedTarget }: FocusEvent) =>
        setFocus(currentTarget.contains(relatedTarget as Node | null)),
    },
  };
}

interface RowActionsProps {
  label: string;
  onMenu: (open: boolean) => void;
  /** Buttons before that of the menu. */
  buttons?: ReactNode;
  /** What the menu holds. */
  children: ReactNode;
}

/** At the right end of a row, over it. */
export function RowActions({ buttons, children, label, onMenu }: RowActionsProps) {
  return (
    <span className="absolute inset-y-0 right-1 flex items-center transition-opacity starting:opacity-0">
      {buttons}
      <DropdownMenu
        align="end"
        aria-label={label}
        onOpenChange={onMenu}
        trigger={
          <IconButton size="tool" label={label} hint={false}>
            <Icon name="more" size={15} />
          </IconButton>
        }
      >
        {children}
      </DropdownMenu>
    </span>
  );
}
