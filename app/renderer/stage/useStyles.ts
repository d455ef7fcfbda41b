import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { Handle } from '@vantora/studio-contracts/preview/handle.ts';
import { useEffect, useState } from 'react';
import { useFilm } from '../studio/FilmContext.ts';

type Styles = Readonly<Record<string, string>>;

/** Looks of a chosen thing as the picture has them at this moment, whatever decides them. Names parted by spaces. */
export const useStyles = (selection: DomEditSelection, names: string): Styles => useStylesOfAll([selection], names)[0]!;

/** The same of several things. */
export function useStylesOfAll(all: readonly DomEditSelection[], names: string): readonly Styles[] {
  const { player, picture } = useFilm();
  const handles = JSON.stringify(all.map(({ handle }) => handle));
  // In a film that was loaded anew they are the same, by other handles.
  const things = all.map(({ handle, vnaId = handle }) => vnaId).join();
  const [now, setNow] = useState<{ of: string; styles: readonly Styles[] }>();
  useEffect(() => {
    let late = false;
    async function read() {
      const link = player.link();
      if (!link) return;
      const answers = (JSON.parse(handles) as Handle[]).map((handle) =>
        link.requestNewest(`styles ${handle} ${names}`, 'computed-styles', handle, names.split(' ')),
      );
      const styles = (await Promise.all(answers)).filter((answer) => answer !== null);
      if (!late && styles.length === answers.length) setNow({ of: things, styles });
    }
    const follow = () => void read();
    follow();
    const stops = [picture.onShown(follow), player.on('seeked', follow)];
    return () => {
      late = true;
      stops.forEach((stop) => stop());
    };
  }, [player, picture, handles, things, names]);
  return now?.of === things ? now.styles : all.map(({ computedStyles }) => computedStyles);
}
