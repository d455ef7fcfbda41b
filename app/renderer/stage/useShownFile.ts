import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { useFilm } from '../studio/FilmContext.ts';

interface ShownFile {
  kind: 'image' | 'video';
  path: ProjectPath;
}

/** The file of the project that a picture or video shows; none while that is being read, and for one from elsewhere. */
export function useShownFile(selection: DomEditSelection): ShownFile | undefined {
  const { replace, picture } = useFilm();
  const [shown, setShown] = useState<{ of: DomEditSelection; file: ShownFile | null }>();
  useEffect(() => {
    let late = false;
    const read = () =>
      void replace.shownBy(selection).then(
        (file) => late || setShown({ of: selection, file }),
        (failure: unknown) => console.warn('[stage]', failure),
      );
    read();
    const stop = picture.onShown(read);
    return () => {
      late = true;
      stop();
    };
  }, [replace, picture, selection]);
  const file = shown?.of === selection ? shown.file : null;
  return file && !/^[a-z][\w+.-]*:/i.test(file.path) ? file : undefined;
}
