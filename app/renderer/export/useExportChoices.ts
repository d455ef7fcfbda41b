/*
 * Layers the settings of the next export: starting values until the stored ones have loaded, then
 * the stored ones, with the person's picks on top of either.
 */
import { startingChoices, type ExportChoices } from '@vantora/studio-contracts/render/exportChoices.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { noteError } from '../frame/reports.ts';

/** The settings of the next export: what the person has picked, over those of the last one. */
export function useExportChoices(project: Folder) {
  const [start, setStart] = useState<ExportChoices>();
  const [picks, setPicks] = useState<Partial<ExportChoices>>({});

  useEffect(() => {
    // Turned off by the cleanup, so a late answer for the former project cannot replace the
    // settings of the present one.
    let isCurrent = true;
    desktop.render.exportChoices(project).then(
      ({ choices }) => isCurrent && setStart(choices),
      (failure: unknown) => noteError(failure, 'exportChoices'),
    );
    return () => {
      isCurrent = false;
    };
  }, [project]);

  function pick(changed: Partial<ExportChoices>) {
    // The whole set of picks is saved, not only the latest change.
    const all = { ...picks, ...changed };
    setPicks(all);
    desktop.render.saveExportPicks(project, all).catch((failure: unknown) => noteError(failure, 'saveExportPicks'));
  }

  return { choices: { ...(start ?? startingChoices(null, null, null)), ...picks }, pick };
}
