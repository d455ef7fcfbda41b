/*
 * Draws one option of the font list and asks for the face of its sample when it is mounted. Since
 * FontList mounts only the rows near the visible part, samples are requested as the person scrolls
 * and not for the whole catalogue at once. Being chosen and being active are independent: the
 * first marks the family in use, the second the place of the keyboard. The row handles clicks
 * alone; keys are dealt with by the list, which keeps the focus.
 */
import { useEffect } from 'react';
import { fontFace } from './fontFace.ts';
import { rowHeight } from './fontListView.ts';
import type { CatalogueFont, FontChoice } from './fontPickerRows.ts';

interface FontOptionProps {
  /**
   * FontList points `aria-activedescendant` at this id, so both have to be built from the same
   * option number.
   */
  id: string;
  choice: FontChoice;
  /**
   * Compared by name, so a family that stands under several headings is marked under each.
   */
  chosen: boolean;
  /** The option that the keyboard is on. */
  active: boolean;
  /** Among the options, from 1. */
  position: number;
  /**
   * All options, also those not mounted: with only a slice in the page, assistive technology could
   * not count them itself.
   */
  count: number;
  downloading: boolean;
  loadPreview: (font: CatalogueFont) => void;
  onPick: (name: string, download: boolean) => void;
}

export function FontOption({
  id,
  choice,
  chosen,
  active,
  position,
  count,
  downloading,
  loadPreview,
  onPick,
}: FontOptionProps) {
  const { font } = choice;
  // Only rows of the Google list carry a `font`; others need no preview. The effect runs again
  // whenever `font` or `loadPreview` is another object, so a caller that keeps its function the
  // same avoids repeated calls.
  useEffect(() => {
    if (font) loadPreview(font);
  }, [font, loadPreview]);
  return (
    <div
      id={id}
      role="option"
      aria-selected={chosen}
      aria-setsize={count}
      aria-posinset={position}
      data-active={active || undefined}
      onClick={() => onPick(choice.name, choice.download)}
      className="flex items-center gap-2 rounded-control px-[9px] text-read hover:bg-hover outline-focus group-focus-visible/fonts:data-active:outline-2 group-focus-visible/fonts:data-active:-outline-offset-2 aria-selected:bg-chosen data-active:bg-hover"
      style={{ height: rowHeight }}
    >
      <span className="min-w-0 flex-1 truncate" style={{ fontFamily: fontFace(choice.face) }}>
        {choice.name}
      </span>
      {choice.note && <span className="max-w-1/2 truncate text-micro text-ink-3">{choice.note}</span>}
      {downloading && <span className="text-micro text-ink-3">Downloading</span>}
    </div>
  );
}
