import { measureRender } from '@vantora/cli/render/measureRender.ts';
import { join } from 'node:path';
import type { Measure } from '../figure.ts';

const films = [
  { what: 'Render titles and drawings, 1080p', film: 'launch', size: { width: 1920, height: 1080 } },
  { what: 'Render titles over footage, 720p', film: 'frames', size: { width: 1280, height: 720 } },
];

export const measure: Measure = async (studio) => {
  const projects = await studio.films([]);
  const figures = [];
  for (const { what, film, size } of films) {
    await studio.films([film], film);
    const speed = await measureRender(join(projects, film), size, AbortSignal.timeout(300_000));
    figures.push({
      what,
      unit: 'frames/s' as const,
      value: speed.framesPerSecond,
      reference: speed.encoderFramesPerSecond,
      beside: 'the encoder alone',
    });
  }
  return figures;
};
