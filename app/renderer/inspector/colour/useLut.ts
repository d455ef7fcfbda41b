import type { CubeLut } from '@vantora/core/grading/cubeLut.ts';
import { loadLut } from '@vantora/core/runtime/looks/look.ts';
import { useEffect, useState } from 'react';
import { useFilm } from '../../studio/FilmContext.ts';
import { fileAddress } from '../../studio/media/soundWork.ts';
import { pathFrom } from '../../studio/saves/filmFiles.ts';
import { useShownPage } from '../variables/useVariables.ts';

/** The colour table of a grade, for what the page draws itself; null while there is none. */
export function useLut(src: string | undefined): CubeLut | null {
  const { id } = useFilm();
  const page = useShownPage();
  const [read, setRead] = useState<{ src: string; lut: CubeLut }>();
  useEffect(() => {
    if (!src) return;
    let late = false;
    const path = pathFrom(page, src);
    loadLut(path === src && URL.canParse(src) ? src : fileAddress(id, path)).then(
      (lut) => late || setRead({ src, lut }),
      () => {}, // the film tells of it
    );
    return () => {
      late = true;
    };
  }, [id, page, src]);
  return read && read.src === src ? read.lut : null;
}
