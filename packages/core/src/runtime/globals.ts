import { PAGE_GLOBALS } from '../marks.ts';
import { realTime } from './realTime.ts';
import type { CompositionPage, Runtime } from './runtime.ts';

/** What captures, renders and composition scripts find in the page. */
export function offerGlobals(page: CompositionPage, runtime: Runtime) {
  const player = {
    play: runtime.play,
    pause: runtime.pause,
    /** Resolves when the picture is on the screen. */
    seek: runtime.seek,
    /** Resolves when the page holds the whole picture, to the frame, videos included; painting is the caller's. */
    renderSeek: runtime.renderSeek,
    /** Resolves when the first picture is whole, files included. */
    whenReady: runtime.whenReady,
    /** Whether what moves by itself depends on its time alone. If not, the page is spent, and others have to be told. */
    isFree: runtime.ownMotion.isFree,
    setFree: runtime.ownMotion.setFree,
    /** Gives a picture the looks of the video in whose place it will be shown. */
    gradePixels: runtime.gradePixels,
    getTime: () => runtime.state.currentTime,
    getDuration: runtime.duration,
    isPlaying: () => runtime.state.isPlaying,
  };
  const timeline = {
    seek: runtime.seek,
    time: player.getTime,
    totalTime: player.getTime,
    duration: runtime.duration,
    play: runtime.play,
    pause: runtime.pause,
  };
  const globals: [string, unknown][] = [
    [PAGE_GLOBALS.player, player],
    [PAGE_GLOBALS.timeline, timeline],
    [PAGE_GLOBALS.motionBlur, { report: runtime.motionBlur }],
    [
      PAGE_GLOBALS.runtime,
      {
        seek: runtime.seek,
        redraw: runtime.redraw,
        data: runtime.data,
        /** For tools that wait beside the film, whose own timers stand still with it. */
        setTimeout: realTime.setTimeout,
        requestAnimationFrame: realTime.requestAnimationFrame,
        cancelAnimationFrame: realTime.cancelAnimationFrame,
      },
    ],
  ];
  runtime.registry();
  for (const [name, value] of globals) Object.defineProperty(page, name, { value, configurable: true });
  page.__playerReady = false;
  page.__renderReady = false;
}
