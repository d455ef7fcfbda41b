/*
 * Shows a speaker's name as a button with a menu, and swaps it for a text field while a new name
 * is typed. Both ways through the menu end in `onRename`, with the typed text or with a name
 * picked from `others`. Enter, Escape and blur all leave the field through `end`, which acts once
 * for each time the field is opened.
 */
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuGroup } from '@vantora/kit/popups/MenuGroup.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import { useRef, useState } from 'react';

interface SpeakerNameProps {
  name: string;
  /** The others of this recording. */
  others: readonly string[];
  onRename: (name: string) => void;
  disabled: boolean;
}

/** Who speaks. The name can be another one, or somebody else's. */
export function SpeakerName({ name, others, onRename, disabled }: SpeakerNameProps) {
  const [typing, setTyping] = useState(false);
  // After a key the button comes back with the focus. After a blur the focus has already gone
  // elsewhere and must not be pulled back.
  const [endedByKey, setEndedByKey] = useState(false);
  // Closing the field by a key can bring a blur as well. A ref changes at once, unlike state, so
  // the second call returns and Escape can't turn into a rename.
  const ended = useRef(false);
  if (typing) {
    const end = (text: string | null, byKey = true) => {
      if (ended.current) return;
      ended.current = true;
      setEndedByKey(byKey);
      setTyping(false);
      if (text !== null) onRename(text);
    };
    return (
      <input
        autoFocus
        aria-label="Speaker name"
        defaultValue={name}
        onFocus={(event) => event.currentTarget.select()}
        onBlur={(event) => end(event.currentTarget.value, false)}
        onKeyDown={(event) => {
          event.stopPropagation();
          if (event.key !== 'Enter' && event.key !== 'Escape') return;
          // The name has the focus next, and would take the press as its own.
          event.preventDefault();
          end(event.key === 'Enter' ? event.currentTarget.value : null);
        }}
        className="h-5 w-32 rounded-clip bg-field px-1 text-ink outline-1 outline-line-control"
      />
    );
  }
  return (
    <DropdownMenu
      aria-label="Speaker"
      trigger={
        <button type="button" autoFocus={endedByKey} disabled={disabled} className="truncate hover:text-ink">
          {name}
        </button>
      }
    >
      <MenuItem
        onClick={() => {
          // The ref outlives the field: left at true, it would keep the next rename from ending.
          ended.current = false;
          setTyping(true);
        }}
      >
        Rename “{name}”…
      </MenuItem>
      {others.length > 0 && (
        <>
          <MenuSeparator />
          <MenuGroup label="This is the same person as">
            {others.map((other) => (
              <MenuItem key={other} onClick={() => onRename(other)}>
                {other}
              </MenuItem>
            ))}
          </MenuGroup>
        </>
      )}
    </DropdownMenu>
  );
}
