import { TIMELINE_LIBRARY } from '@vantora/core/source/timelineScript.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { clipFrame } from '../clips/clipFrame.ts';
import { esc } from './captionText.ts';

/** How long a card stays before it leaves. */
export const showSeconds: Seconds = 5;

/** A font that does not come with the program; its file lies beside the page. */
export interface FontFile {
  family: string;
  weight: number;
  file: string;
}

export interface OverlayPage {
  id: string;
  fonts?: readonly FontFile[];
  css: string;
  body: string;
  /** Fills `intro`, and puts ornaments on `tl`. */
  script: string;
  intro: Seconds;
}

/** A card's page: it builds itself up, holds, and leaves by its own way backwards. */
export function compositionFile({ body, css, fonts = [], id, intro, script }: OverlayPage): string {
  const { height, width } = clipFrame;
  const faces = fonts.map(
    ({ family, file, weight }) =>
      `      @font-face { font-family: "${family}"; src: url("${file}") format("woff2"); font-weight: ${weight}; }\n`,
  );
  const name = JSON.stringify(id).replaceAll('<', String.raw`\u003c`);
  const motion =
    intro > 0
      ? `tl.fromTo(intro, { time: 0 }, { time: ${intro}, duration: ${intro}, ease: "none" }, 0);
      tl.fromTo(intro, { time: ${intro} }, { time: 0, duration: ${intro}, ease: "none", immediateRender: false }, ${showSeconds});`
      : `tl.set("#root", { autoAlpha: 0 }, ${showSeconds});`;
  return `<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8" />
    <title>Overlay</title>
  </head>
  <body>
    <template>
    <style>
${faces.join('')}      #root { position: absolute; inset: 0; overflow: hidden; pointer-events: none; }
      ${css.trim().replaceAll(/\n\s*/g, '\n      ')}
    </style>
    <div id="root" data-composition-id="${esc(id)}" data-width="${width}" data-height="${height}" data-start="0" data-duration="${showSeconds + intro}">
      ${body.trim()}
    </div>
    <script src="${TIMELINE_LIBRARY}"></script>
    <script>
      window.__timelines = window.__timelines || {};
      const tl = gsap.timeline({ paused: true });
      const intro = gsap.timeline({ paused: true });
      ${script.trim().replaceAll(/\n\s*/g, '\n      ')}
      ${motion}
      window.__timelines[${name}] = tl;
    </script>
    </template>
  </body>
</html>
`;
}

interface Loop {
  period: Seconds;
  /** Tweens on `loop`, within one period. */
  build: string;
  at?: Seconds;
  cycles?: number;
}

/** An ornament that goes on while its card is there. */
export function loopScript({ at = 0, build, period, cycles = Math.floor((showSeconds - at) / period) }: Loop): string {
  const repeat = Math.max(1, cycles) - 1;
  return `{ const loop = gsap.timeline({ repeat: ${repeat} }); ${build} loop.set({}, {}, ${period}); tl.add(loop, ${at}); }`;
}
