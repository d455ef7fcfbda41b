import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useStylesOfAll } from '../../stage/useStyles.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { restyleLive, type Restyle } from '../../studio/preview/restyleLive.ts';

type Styles = Readonly<Record<string, string>>;

/** Milliseconds. */
const REST = 400;

/** Steps that follow one another are one, for as long as the same things are chosen. */
const keyFor = (all: readonly DomEditSelection[]) => `together:${all.map(({ vnaId }) => vnaId).join()}`;

const none: { of: string; styles: readonly Styles[] } = { of: '', styles: [] };

/** Changes looks of several things at once, of each its own: shown while the hand moves, written as one step. */
export function useLooksTogether(all: readonly DomEditSelection[]) {
  const { edits, player, saves } = useFilm();
  const key = keyFor(all);
  const now = useStylesOfAll(all, 'font-family font-size color opacity');
  /** Shown and not yet written, one for each thing. */
  const [tried, setTried] = useState(none);
  const held = useRef<readonly Restyle[]>([]);
  const resting = useRef<{ timer: ReturnType<typeof setTimeout>; save: () => Promise<void> }>(undefined);
  const triedOn = (at: number) => (tried.of === key ? tried.styles[at] : undefined);

  function show(styles: readonly Styles[]) {
    setTried({ of: key, styles: styles.map((own, at) => ({ ...triedOn(at), ...own })) });
    const link = player.link();
    const last = held.current;
    held.current = link ? all.map(({ handle }, at) => restyleLive(link, handle, { styles: styles[at]! })) : [];
    for (const restyle of last) restyle.restore();
  }

  function leave() {
    setTried(none);
    for (const restyle of held.current) restyle.restore();
    held.current = [];
  }

  async function save(styles: readonly Styles[]) {
    show(styles);
    const own = held.current;
    held.current = [];
    const { status } = await edits.restyleTogether(all, styles, key);
    for (const restyle of own) restyle[status === 'saved' ? 'keep' : 'restore']();
    // From here on the film tells how they look.
    if (held.current.length === 0) setTried(none);
  }

  async function saveRest() {
    const rest = resting.current;
    resting.current = undefined;
    clearTimeout(rest?.timer);
    await rest?.save();
  }
  // As with one thing: neither lost with the tools nor passed over by an undo.
  const settle = useEffectEvent(saveRest);
  useEffect(() => {
    const stop = saves.beforeSettling(() => settle());
    return () => {
      stop();
      void settle();
    };
  }, [saves]);

  return {
    /** As they are seen now. */
    looks: all.map(({ computedStyles }, at) => ({ ...computedStyles, ...now[at], ...triedOn(at) })),
    show,
    leave,
    write(styles: readonly Styles[]) {
      void saveRest();
      void save(styles);
    },
    /** For what has no release, as a colour's wheel. */
    writeAtRest(styles: readonly Styles[]) {
      show(styles);
      clearTimeout(resting.current?.timer);
      resting.current = { timer: setTimeout(() => void saveRest(), REST), save: () => save(styles) };
    },
  };
}
