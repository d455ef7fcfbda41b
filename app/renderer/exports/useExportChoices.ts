/*
 * Merges the settings for a project's next export. Each time `followFilm` calls back, the offer
 * and the stored picks are read together through `desktop.render`. What is picked in this hook is
 * kept apart in `picks` and laid over the offered choices, so a later read never overwrites it.
 * `pick` updates that layer at once and then saves it.
 */
import { startingChoices, type ExportChoices } from '@vantora/studio-contracts/exports/exportChoices.ts';
import type { OfferedExport } from '@vantora/studio-contracts/exports/exportRecords.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { noteError } from '../frame/reports.ts';
import { followFilm } from './followFilm.ts';

type Picks = Partial<ExportChoices>;

/** The settings of the next export: what the person has picked, over those of the last one. */
export function useExportChoices(project: Folder) {
  const [known, setKnown] = useState<{ offer: OfferedExport; picks: Picks }>();
  const [picks, setPicks] = useState<Picks>();
  const [hasFailed, setFailed] = useState(false);

  useEffect(() => {
    let newest: object | undefined;
    const stop = followFilm(project, () => {
      // A fresh object marks this read as the newest. An answer whose mark has been replaced is
      // dropped, so a slow early read cannot cover a later one.
      const read = (newest = {});
      Promise.all([desktop.render.exportChoices(project), desktop.render.exportPicks(project)]).then(
        ([offer, earlier]) => newest === read && setKnown({ offer, picks: earlier }),
        (failure: unknown) => {
          noteError(failure, 'exportChoices');
          setFailed(true);
        },
      );
    });
    return () => {
      // With the mark cleared, answers still on their way no longer match and are ignored.
      newest = undefined;
      stop();
    };
  }, [project]);

  function pick(changed: Picks) {
    const own = { ...picks, ...changed };
    // The new value wins over the stored one: `{ fps: 30 }` stored and `{ fps: 60 }` picked saves
    // 60.
    const all = { ...known?.picks, ...own };
    setPicks(own);
    desktop.render.saveExportPicks(project, all).catch((failure: unknown) => noteError(failure, 'saveExportPicks'));
  }

  return {
    isReading: !known && !hasFailed,
    choices: { ...(known?.offer.choices ?? startingChoices(null, null, null)), ...picks },
    fpsSource: (picks?.fps ?? known?.picks.fps) === undefined ? ('inherited' as const) : ('picked' as const),
    film: known?.offer.film ?? { width: 1920, height: 1080, seconds: null },
    joinRate: known?.offer.joinRate ?? null,
    place: known?.offer.place ?? null,
    pick,
  };
}
