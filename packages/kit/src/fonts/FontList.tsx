/*
 * Draws a scrolling list in which an inner box has the height of all rows, while only the slice
 * that `visibleRows` names is mounted and shifted down to its place. Two numberings run side by
 * side: a row's number counts headings too and gives its position, an option's number skips them
 * and is what the keyboard moves through; `optionRows` joins the two. Focus stays on the scrolling
 * box, and the active option is announced through `aria-activedescendant`. Keys go to
 * `useFontListKeys`, which moves the active option, picks it, or hands focus back to the search
 * field.
 */
import { useId, useMemo, useState, type RefObject } from 'react';
import { FontOption } from './FontOption.tsx';
import { optionRows, revealRow, rowHeight, visibleRows } from './fontListView.ts';
import type { CatalogueFont, FontRow } from './fontPickerRows.ts';
import { useFontListKeys } from './useFontListKeys.ts';

export interface FontListProps {
  /**
   * Held by FontPicker, which focuses this box when ArrowDown is pressed in the search field.
   */
  scroller: RefObject<HTMLDivElement | null>;
  /**
   * Gets the focus when ArrowUp leads above the first option.
   */
  searchField: RefObject<HTMLElement | null>;
  rows: readonly FontRow[];
  family: string;
  downloading?: string | null | undefined;
  /** Loads the face that a catalogue font's sample is drawn in. */
  loadPreview: (font: CatalogueFont) => void;
  /**
   * `download` is true when the font has to be fetched before it can be used.
   */
  onPick: (name: string, download: boolean) => void;
}

/** Thousands of fonts, of which only those in sight are drawn. */
export function FontList({ scroller, searchField, rows, family, downloading, loadPreview, onPick }: FontListProps) {
  const id = useId();
  // Mirrors the box's own scroll position, so that scrolling renders again and another slice is
  // mounted.
  const [scrollTop, setScrollTop] = useState(0);
  // Counts options, not rows; -1 while none is active.
  const [activeRow, setActive] = useState(-1);
  // Scrolling renders this component again and again; the walk over all rows is repeated only when
  // the rows themselves change.
  const options = useMemo(() => optionRows(rows), [rows]);
  // A search shortens the list under the active option.
  const active = Math.min(activeRow, options.length - 1);
  // At a scroll position of 560 the top row is 560 / 28 = 20. Four rows above it are kept, so
  // `from` is 16, and `to` is 16 + 12 + 12 = 40, which is itself not drawn.
  const { from, to } = visibleRows(scrollTop, rows.length);
  // Undefined when nothing is active, since `active` is then -1; an empty list gives -1 as well.
  const shown = options[active];
  // Only a mounted row has an element with the id that `aria-activedescendant` names. Scrolling by
  // mouse can move the active option out of the slice, and the attribute is then left off.
  const activeInSight = shown !== undefined && shown.row >= from && shown.row < to;

  const onKeyDown = useFontListKeys({
    options,
    active,
    searchField,
    onPick,
    // Gets a number from 0 to the last option; anything below 0 has gone to the search field
    // instead.
    onActive(option) {
      setActive(option);
      const box = scroller.current;
      // Options become rows here, since headings take up height too. Row 12 ends at 13 * 28 = 364;
      // in a box 320 high that stands at 0 the list moves to 44. The scroll event that follows
      // mounts the new slice.
      box?.scrollTo({ top: revealRow(box.scrollTop, options[option]!.row, box.clientHeight) });
    },
  });

  return (
    <div
      ref={scroller}
      role="listbox"
      tabIndex={0}
      aria-label="Fonts"
      aria-activedescendant={activeInSight ? `${id}-${active}` : undefined}
      onScroll={(event) => setScrollTop(event.currentTarget.scrollTop)}
      onFocus={() => {
        if (active >= 0) return;
        // The keyboard starts at what is in sight: the first option whose top edge is not above
        // the scroll position. At 560 that is row 20, or the next option when row 20 is a heading.
        const first = options.findIndex(({ row }) => row * rowHeight >= scrollTop);
        // When no option starts that low the search gives -1, which becomes the first option. An
        // empty list keeps -1.
        setActive(options.length ? Math.max(0, first) : -1);
      }}
      // Another search may stand between now and the next visit.
      onBlur={() => setActive(-1)}
      onKeyDown={onKeyDown}
      className="group/fonts max-h-[320px] overflow-y-auto rounded-control outline-none"
    >
      <div className="relative" style={{ height: rows.length * rowHeight }}>
        <div className="absolute inset-x-0" style={{ top: from * rowHeight }}>
          {rows.slice(from, to).map((row, index) => {
            // A heading is as high as an option, because positions are reckoned as row times
            // height. It is no option to assistive technology and has no place in the count.
            if (typeof row === 'string')
              return (
                <div
                  key={from + index}
                  role="presentation"
                  className="flex items-end truncate px-[9px] pb-1 text-tool text-ink-3"
                  style={{ height: rowHeight }}
                >
                  {row}
                </div>
              );
            // `from + index` is the row's number in the whole list, not in the slice. It also
            // serves as key, so a row that stays in the slice while scrolling keeps its element. A
            // row that is no heading is always found among the options.
            const option = options.findIndex((other) => other.row === from + index);
            return (
              <FontOption
                // A typeface may stand under several headings.
                key={from + index}
                id={`${id}-${option}`}
                choice={row}
                chosen={row.name === family}
                active={option === active}
                position={option + 1}
                count={options.length}
                downloading={row.name === downloading}
                loadPreview={loadPreview}
                onPick={onPick}
              />
            );
          })}
        </div>
      </div>
    </div>
  );
}
