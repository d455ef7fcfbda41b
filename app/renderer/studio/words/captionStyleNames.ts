import { useEffect } from 'react';
import { create } from 'zustand';
import { noteError } from '../../frame/reports.ts';

/** The titles of caption looks by their ids; empty until a film with captions is open. */
const useNames = create<{ names: ReadonlyMap<string, string> }>(() => ({ names: new Map() }));
/** A look may be new since the list was read, or one of another computer. */
const asked = new Set<string>();

/** How the look of a film's captions is called. */
export function useCaptionStyleName(style: string | undefined): string | undefined {
  const name = useNames(({ names }) => (style === undefined ? undefined : names.get(style)));
  useEffect(() => {
    if (style === undefined || name !== undefined || asked.has(style)) return;
    asked.add(style);
    desktop.captions.library().then(
      ({ entries }) => useNames.setState({ names: new Map(entries.map(({ id, title }) => [id, title])) }),
      (failure: unknown) => {
        noteError(failure, 'captionStyleNames');
        asked.delete(style);
      },
    );
  }, [style, name]);
  return name;
}
