import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useFilm } from '../studio/FilmContext.ts';

type Styles = Readonly<Record<string, string>>;

/** Some controls tell every step of the hand and no release; one step of the history is enough. Milliseconds. */
const REST = 400;

const none: Styles = {};

/** Changes looks of a thing: shown at once, written when the hand lets go. An empty value removes one. */
export function useLooks(selection: DomEditSelection) {
  const { drafts, saves } = useFilm();
  const [tried, setTried] = useState({ of: selection.handle, styles: none });
  const resting = useRef<ReturnType<typeof setTimeout>>(undefined);
  /** As the film knew it whose looks were tried. */
  const shown = useRef(selection);
  /** Those that are shown: true once the hand has let go of them. */
  const names = useRef(new Map<string, boolean>());

  async function save() {
    clearTimeout(resting.current);
    resting.current = undefined;
    const all = [...names.current.keys()];
    const chosen = all.filter((name) => names.current.get(name));
    names.current.clear();
    const saving = drafts.saveOn(shown.current, chosen);
    // What is left: a drag that Escape has taken back ends with the old look shown, which is no wish for it.
    drafts.discard(shown.current, all);
    await saving;
    // From here on the film tells how it looks.
    setTried((now) => (resting.current === undefined ? { of: selection.handle, styles: none } : now));
  }
  // What was chosen a moment ago is neither lost with the tools nor passed over by an undo.
  const saveRest = useEffectEvent(save);
  useEffect(() => {
    const stop = saves.beforeSettling(() => saveRest());
    return () => {
      stop();
      void saveRest();
    };
  }, [saves]);

  function show(property: string, value: string, isChosen = false) {
    const of = selection.handle;
    shown.current = selection;
    names.current.set(property, isChosen);
    setTried((now) => ({ of, styles: { ...(now.of === of && now.styles), [property]: value } }));
    drafts.preview(selection, property, value);
  }

  return {
    /** What is shown and not yet written. */
    tried: tried.of === selection.handle ? tried.styles : none,
    show: (property: string, value: string) => show(property, value),
    write(styles: Styles) {
      for (const [property, value] of Object.entries(styles)) show(property, value, true);
      void save();
    },
    /** For what has no release, as a colour's wheel. */
    writeAtRest(property: string, value: string) {
      show(property, value, true);
      clearTimeout(resting.current);
      resting.current = setTimeout(() => void save(), REST);
    },
  };
}
