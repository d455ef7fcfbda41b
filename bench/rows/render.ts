import { measureRender, measureScreenshots } from '@vantora/cli/render/measureRender.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { copyFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Figure, Measure } from '../figure.ts';
import { renderFilms } from '../renderFilms.data.ts';

const size = { width: 1920, height: 1080 };
const workers = [2, 4, 8];

/** Whole renders, from the call to the finished file. */
export const measure: Measure = async (bench) => {
  const place = await bench.place();
  const clip = join(place, 'clip.mp4');
  await runFfmpeg([
    '-f',
    'lavfi',
    '-i',
    'testsrc2=s=1920x1080:r=30:d=20',
    '-preset',
    'veryfast',
    '-pix_fmt',
    'yuv420p',
    clip,
  ]);
  const figures: Figure[] = [];
  for (const [index, { name, page, share, byWorkers }] of renderFilms.entries()) {
    const folder = join(place, `film-${index}`);
    await writeWhole(join(folder, 'index.html'), page);
    await copyFile(clip, join(folder, 'clip.mp4'));
    const signal = AbortSignal.timeout(600_000);
    const { framesPerSecond, encoderFramesPerSecond } = await measureRender(folder, size, { signal });
    const own = { what: `Render ${name}, 1080p`, unit: 'frames/s' as const, value: framesPerSecond };
    const encoder = { reference: encoderFramesPerSecond!, beside: 'the encoder alone' };
    figures.push({ ...own, ...encoder, goal: share * encoder.reference });
    figures.push({
      ...own,
      what: '',
      reference: await measureScreenshots(folder, signal),
      beside: 'screenshots of one page',
    });
    const ready = await measureRender(folder, size, { signal, isReady: true });
    figures.push({ ...own, ...encoder, what: '  made ready before, as in the app', value: ready.framesPerSecond });
    for (const count of byWorkers ? workers : []) {
      const fixed = await measureRender(folder, size, { signal, workers: count });
      figures.push({ ...own, ...encoder, what: `  with ${count} workers`, value: fixed.framesPerSecond });
    }
  }
  return figures;
};
