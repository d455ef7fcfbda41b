import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { MenuGroup } from '@vantora/kit/popups/MenuGroup.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import { Submenu } from '@vantora/kit/popups/Submenu.tsx';
import { useEffect, useRef } from 'react';

/** Milliseconds that the pointer rests on a choice before the film wears it. */
const REST = 120;

interface TryOnMenuProps {
  label: string;
  /** The choice that holds now; null: none of them. */
  worn: string | null;
  /** The film wears a choice, and nothing is written. */
  onTry: (choice: string | null) => void;
  /** It has what it had before. */
  onLeave: () => void;
  onKeep: (choice: string | null) => void;
  none: string;
  sections: Record<string, Record<string, { label: string }>>;
  disabled: boolean;
}

/** Choices that the film tries on under the pointer. A press keeps one. */
export function TryOnMenu({ label, worn, onTry, onLeave, onKeep, none, sections, disabled }: TryOnMenuProps) {
  const trying = useRef<{ timer: number; shown: boolean }>({ timer: 0, shown: false });

  function tryOn(choice: string | null) {
    clearTimeout(trying.current.timer);
    trying.current.timer = window.setTimeout(() => {
      trying.current.shown = true;
      onTry(choice);
    }, REST);
  }
  function leave() {
    clearTimeout(trying.current.timer);
    if (trying.current.shown) onLeave();
    trying.current.shown = false;
  }
  function keep(choice: string | null) {
    clearTimeout(trying.current.timer);
    // It stays on until the file has it.
    trying.current.shown = false;
    onKeep(choice);
  }
  // A menu that closes by itself leaves nothing behind.
  const end = useRef(leave);
  useEffect(() => {
    end.current = leave;
  });
  useEffect(() => () => end.current(), []);

  const item = (choice: string | null, name: string) => (
    <MenuItem
      key={choice ?? ''}
      onPointerEnter={() => tryOn(choice)}
      onPointerLeave={leave}
      onClick={() => keep(choice)}
      icon={<span className="w-4">{worn === choice && <Icon name="check" size={13} />}</span>}
    >
      {name}
    </MenuItem>
  );
  return (
    <Submenu label={label} disabled={disabled}>
      {item(null, none)}
      {Object.entries(sections).map(([name, choices]) => (
        <span key={name} className="contents">
          <MenuSeparator />
          <MenuGroup label={name}>{Object.entries(choices).map(([id, choice]) => item(id, choice.label))}</MenuGroup>
        </span>
      ))}
    </Submenu>
  );
}
