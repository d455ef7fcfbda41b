import type { KeyboardEvent, RefObject } from 'react';
import { fontListSteps } from './fontListView.ts';
import type { FontChoice } from './fontPickerRows.ts';

interface FontListKeys {
  options: readonly { choice: FontChoice }[];
  /** The active option's place among them; -1 for none. */
  active: number;
  searchField: RefObject<HTMLElement | null>;
  onActive: (option: number) => void;
  onPick: (name: string, download: boolean) => void;
}

/** The keys of the font list: the arrows go through the options, and above the first one back to the search. */
export function useFontListKeys({ options, active, searchField, onActive, onPick }: FontListKeys) {
  return (event: KeyboardEvent) => {
    const chosen = options[active]?.choice;
    if (event.key === 'Enter' && chosen) {
      event.preventDefault();
      return onPick(chosen.name, chosen.download);
    }
    const next = options.length ? fontListSteps[event.key]?.(active, options.length - 1) : undefined;
    if (next === undefined) return;
    event.preventDefault();
    if (next < 0) searchField.current?.focus();
    else onActive(next);
  };
}
