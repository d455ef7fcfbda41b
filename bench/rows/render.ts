import { measureRender } from '@vantora/cli/render/measureRender.ts';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Measure } from '../figure.ts';

const films = [
  { what: 'Render titles and drawings, 1080p', film: 'launch', size: { width: 1920, height: 1080 } },
  { what: 'Render titles over footage, 720p', film: 'frames', size: { width: 1280, height: 720 } },
  { what: 'Render 200 filters and blends, 1080p', film: 'heavy', size: { width: 1920, height: 1080 } },
];

/** Every picture of it has to be drawn anew: each element moves, under a filter and a blend of its own. */
function heavyFilm(): string {
  const blends = ['screen', 'multiply', 'overlay', 'difference'];
  const elements = Array.from({ length: 200 }, (_, at) => {
    const place = `left: ${(at % 20) * 92}px; top: ${Math.floor(at / 20) * 104}px`;
    const look = `filter: blur(${1 + (at % 5)}px) hue-rotate(${at * 7}deg); mix-blend-mode: ${blends[at % 4]}`;
    return `<div id="spot-${at}" class="spot" style="${place}; ${look}" data-start="0" data-duration="3" data-track-index="${at}"></div>`;
  });
  return `<!doctype html>
<html>
  <head>
    <script src="https://cdn.jsdelivr.net/npm/gsap@3.15.1/dist/gsap.min.js"></script>
    <style>
      body { margin: 0; }
      #film { position: relative; width: 1920px; height: 1080px; overflow: hidden; background: #345; }
      .spot { position: absolute; width: 160px; height: 160px; border-radius: 40px; background: linear-gradient(#f84, #48f); }
    </style>
  </head>
  <body>
    <div id="film" data-composition-id="film" data-width="1920" data-height="1080" data-start="0" data-duration="3">
      ${elements.join('\n      ')}
    </div>
    <script>
      const tl = gsap.timeline({ paused: true });
      tl.to('.spot', { x: 90, rotation: 180, duration: 3, ease: 'none' }, 0);
      window.__timelines = { film: tl };
    </script>
  </body>
</html>`;
}

export const measure: Measure = async (studio) => {
  const projects = await studio.films(['launch']);
  await studio.films(['frames'], 'frames');
  await mkdir(join(projects, 'heavy'));
  await writeFile(join(projects, 'heavy/index.html'), heavyFilm());
  const figures = [];
  for (const { what, film, size } of films) {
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
