import { measureRender } from '@vantora/cli/render/measureRender.ts';
import type { Figure, Measure } from '../figure.ts';
import { renderFilms } from '../renderFilms.data.ts';
import { renderFolder, renderSize as size } from '../renderFolder.ts';

/** Whole renders of films of 20 s, from the call to the finished file; `workers` tries the ways to draw them. */
export const measure: Measure = async (bench) => {
  const signal = AbortSignal.timeout(600_000);
  const figures: Figure[] = [];
  for (const { name, page, share } of renderFilms) {
    const folder = await renderFolder(bench, page);
    const { framesPerSecond: value, encoderFramesPerSecond } = await measureRender(folder, size, { signal });
    const encoder = { reference: encoderFramesPerSecond!, beside: 'the encoder alone' };
    const goal = share * encoder.reference;
    figures.push({ what: `Render ${name}, 1080p`, unit: 'frames/s', goal, value, ...encoder });
  }
  return figures;
};
