/*
 * Renders the sample films in several ways and sets their frame rates beside plain screenshots of
 * one page. For each film the screenshots come first, and their rate is the reference in all of
 * that film's rows.
 */
import { measureRender, measureScreenshots } from '@vantora/cli/render/measureRender.ts';
import type { Figure, Measure } from '../figure.ts';
import { longFilm, renderFilms } from '../renderFilms.data.ts';
import { renderFolder, renderSize as size } from '../renderFolder.ts';

const counts = [2, 4, 8];

/** The ways to draw one film, beside the plainest. Takes some minutes. */
export const measure: Measure = async (bench) => {
  // One limit of ten minutes for all the films together, not for each.
  const signal = AbortSignal.timeout(600_000);
  const figures: Figure[] = [];
  for (const { name, page } of [...renderFilms, longFilm]) {
    const folder = await renderFolder(bench, page);
    const plain = { reference: await measureScreenshots(folder, signal), beside: 'screenshots of one page' };
    const row = async (what: string, options: { workers?: number; isReady?: boolean }) => {
      const { framesPerSecond: value } = await measureRender(folder, size, { signal, ...options });
      figures.push({ what, unit: 'frames/s', value, ...plain });
    };
    await row(`Render ${name}, made ready as in the app`, { isReady: true });
    // The long film has its ready row alone; the others add rows for 2, 4 and 8 workers.
    if (page !== longFilm.page) for (const workers of counts) await row(`  with ${workers} workers`, { workers });
  }
  return figures;
};
