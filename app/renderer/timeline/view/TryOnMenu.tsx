import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { MenuGroup } from '@vantora/kit/popups/MenuGroup.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import { Submenu } from '@vantora/kit/popups/Submenu.tsx';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { useEffect, useRef } from 'react';
import { useFilm } from '../../studio/FilmContext.ts';

/** Milliseconds that the pointer rests on a choice before the film wears it. */
const REST = 120;

interface TryOnMenuProps {
  clip: TimelineElement;
  label: string;
  /** Its name in the history. */
  step: string;
  attribute: string;
  /** The choice that the clip has now; null: none of them. */
  worn: string | null;
  /** What the attribute says for a choice. */
  valueOf: (choice: string | null) => string | null;
  none: string;
  sections: Record<string, Record<string, { label: string }>>;
  disabled: boolean;
}

/** Choices that the film tries on under the pointer. A press keeps one. */
export function TryOnMenu({ clip, label, step, attribute, worn, valueOf, none, sections, disabled }: TryOnMenuProps) {
  const { edits } = useFilm();
  const trying = useRef<{ timer: number; shown: boolean }>({ timer: 0, shown: false });

  function tryOn(choice: string | null) {
    clearTimeout(trying.current.timer);
    trying.current.timer = window.setTimeout(() => {
      trying.current.shown = true;
      edits.onSetElementAttributeLive(clip, attribute, valueOf(choice));
    }, REST);
  }
  function leave() {
    clearTimeout(trying.current.timer);
    if (trying.current.shown) edits.onRevertElementAttributeLive(clip, attribute);
    trying.current.shown = false;
  }
  function keep(choice: string | null) {
    clearTimeout(trying.current.timer);
    // It stays on until the file has it.
    trying.current.shown = false;
    void edits.onSetElementAttributeQuiet(clip, attribute, valueOf(choice), step);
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
