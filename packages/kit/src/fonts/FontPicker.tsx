import { useMemo, useRef } from 'react';
import { Field } from '../controls/Field.tsx';
import { Icon } from '../icons/Icon.tsx';
import { Popover } from '../popups/Popover.tsx';
import { FontButton } from './FontButton.tsx';
import { FontList, type FontListProps } from './FontList.tsx';
import { fontPickerRows, type FontLists } from './fontPickerRows.ts';

interface FontPickerProps extends FontLists, Pick<FontListProps, 'family' | 'downloading' | 'loadPreview' | 'onPick'> {
  compact?: boolean | undefined;
  disabled?: boolean | undefined;
  wide?: boolean | undefined;
  onSearch: (search: string) => void;
  /** The lists are about to be seen. */
  onOpen?: (() => void) | undefined;
}

/** Chooses a typeface. The host holds the lists, already filtered by the search, and fetches what is picked. */
export function FontPicker({
  family,
  downloading,
  compact,
  disabled,
  wide,
  search,
  onSearch,
  onOpen,
  project,
  computer,
  maker,
  google,
  googleLoading,
  ...list
}: FontPickerProps) {
  const scroller = useRef<HTMLDivElement>(null);
  const searchField = useRef<HTMLInputElement>(null);
  const rows = useMemo(
    () => fontPickerRows({ project, computer, maker, google, googleLoading, search }),
    [project, computer, maker, google, googleLoading, search],
  );
  return (
    <Popover
      aria-label="Font"
      align="start"
      className="w-[248px] p-2"
      initialFocus={searchField}
      onOpenChange={(open) => open && onOpen?.()}
      trigger={
        <FontButton family={family} downloading={downloading} compact={compact} disabled={disabled} wide={wide} />
      }
    >
      <Field
        ref={searchField}
        aria-label="Search fonts"
        placeholder="Search fonts"
        icon={<Icon name="search" size={15} />}
        value={search}
        onChange={(event) => onSearch(event.currentTarget.value)}
        onKeyDown={(event) => {
          if (event.key !== 'ArrowDown') return;
          event.preventDefault();
          scroller.current?.focus();
        }}
        className="mb-1.5"
      />
      <FontList
        {...list}
        scroller={scroller}
        searchField={searchField}
        rows={rows}
        family={family}
        downloading={downloading}
      />
    </Popover>
  );
}
