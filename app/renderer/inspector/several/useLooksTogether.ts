import { useStepping } from '@vantora/kit/controls/useStepping.ts';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import { useRef, useState } from 'react';
import { useFilm } from '../../studio/FilmContext.ts';
import { restyleLive, type Restyle } from '../../studio/preview/restyleLive.ts';

type Styles = Readonly<Record<string, string>>;

/** Milliseconds. */
const REST = 400;

/** Steps that follow one another are one, for as long as the same things are chosen. */
const keyFor = (all: readonly DomEditSelection[]) => `together:${all.map(({ vnaId }) => vnaId).join()}`;

/** Changes looks of several things at once, of each its own: shown while the hand moves, written as one step. */
export function useLooksTogether(all: readonly DomEditSelection[]) {
  const { edits, player } = useFilm();
  const stepping = useStepping();
  const resting = useRef<ReturnType<typeof setTimeout>>(undefined);
  /** One for each thing. */
  const [tried, setTried] = useState<readonly Styles[]>([]);
  const held = useRef<readonly Restyle[]>([]);
  /** What stood there before the hand began. */
  const before = useRef<readonly Styles[]>([]);

  function show(styles: readonly Styles[]) {
    if (held.current.length === 0) before.current = tried;
    setTried(all.map((_, at) => ({ ...tried[at], ...styles[at] })));
    const link = player.link();
    const last = held.current;
    held.current = link ? all.map(({ handle }, at) => restyleLive(link, handle, { styles: styles[at]! })) : [];
    for (const restyle of last) restyle.restore();
  }

  function leave() {
    setTried(before.current);
    for (const restyle of held.current) restyle.restore();
    held.current = [];
  }

  async function save(styles: readonly Styles[]) {
    show(styles);
    const own = held.current;
    held.current = [];
    const { status } = await edits.restyleTogether(all, styles, keyFor(all));
    for (const restyle of own) restyle[status === 'saved' ? 'keep' : 'restore']();
    if (status !== 'saved') setTried(before.current);
  }
  return {
    tried,
    show,
    leave,
    write: (styles: readonly Styles[]) => void save(styles),
    /** For what has no release, as a colour's wheel. */
    writeAtRest(styles: readonly Styles[]) {
      show(styles);
      stepping.step(() => void save(styles));
      clearTimeout(resting.current);
      resting.current = setTimeout(stepping.settle, REST);
    },
  };
}
