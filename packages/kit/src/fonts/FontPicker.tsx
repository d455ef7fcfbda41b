/*
 * Puts a search field and the font list into a popover that FontButton opens. The search text
 * lives with the host: typing reports it through `onSearch`, and what comes back as `search` and
 * lists is turned into headings and options by `fontPickerRows`. Enter in the field and a choice
 * in the list both end in `pick`. The two refs held here let the focus travel: ArrowDown leads
 * from the field into the list, and the list's keys lead back.
 */
import { useMemo, useRef, useState } from 'react';
import { Field } from '../controls/Field.tsx';
import { Icon } from '../icons/Icon.tsx';
import { Popover } from '../popups/Popover.tsx';
import { FontButton } from './FontButton.tsx';
import { FontList, type FontListProps } from './FontList.tsx';
import { fontPickerRows, type FontLists } from './fontPickerRows.ts';

/**
 * Of the props taken from FontList only `loadPreview` passes through untouched, in `list`;
 * `onPick` is wrapped by `pick` first.
 */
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
  brand,
  computer,
  maker,
  google,
  googleLoading,
  onPick,
  ...list
}: FontPickerProps) {
  const [isOpen, setOpen] = useState(false);
  const scroller = useRef<HTMLDivElement>(null);
  const searchField = useRef<HTMLInputElement>(null);
  // The rows stay the same array while only the popover opens or closes, which also spares
  // FontList from numbering its options anew. The host has to keep its lists stable between
  // renders for this to hold.
  const rows = useMemo(
    () => fontPickerRows({ project, brand, computer, maker, google, googleLoading, search }),
    [project, brand, computer, maker, google, googleLoading, search],
  );
  // Closes the popover and clears the search before the host hears of the choice. The text is the
  // host's, so without the clearing the next visit would start with the old search. Closing
  // without a pick goes through `onOpenChange`, which leaves the text as it is.
  function pick(name: string, download: boolean) {
    setOpen(false);
    onSearch('');
    onPick(name, download);
  }
  return (
    <Popover
      aria-label="Font"
      align="start"
      className="w-[248px] p-2"
      initialFocus={searchField}
      open={isOpen}
      onOpenChange={(open) => {
        setOpen(open);
        // Runs on opening only, so the host can put off loading its lists until then.
        if (open) onOpen?.();
      }}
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
          // Enter takes what the search has found first.
          const first = rows.find((row) => typeof row !== 'string');
          // A blank search picks nothing; otherwise Enter in the untouched field would take the
          // first font of the project. Headings, "Loading…" and the line for no result are texts
          // and are skipped by `first`.
          if (event.key === 'Enter' && search.trim() !== '' && first) {
            // Keeps Enter from also submitting a form around the field.
            event.preventDefault();
            pick(first.name, first.download);
          }
          if (event.key !== 'ArrowDown') return;
          event.preventDefault();
          // The list's focus handler then makes the first option in sight active, so the next
          // arrow press moves on from there.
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
        onPick={pick}
      />
    </Popover>
  );
}
