import { COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';
import { parseNumeric } from '../contract/startExpression.ts';
import { readElementPlaybackRate, readMediaStart } from '../timing/mediaTiming.ts';

/** One piece of video or sound on the film's clock. Seconds. */
export interface MediaClip {
  element: HTMLMediaElement;
  start: number;
  end: number;
  gain: number;
  fadeIn: number;
  fadeOut: number;
  /** Written as silent, or hidden together with its picture. */
  silenced: boolean;
  audible: boolean;
  loops: boolean;
  /** Which second of the file plays at a second of the film, and how fast it passes there. */
  sourceTimeAt: (time: number) => number;
  rateAt: (time: number) => number;
}

export function readMediaClip(element: HTMLMediaElement, start: number, end: number): MediaClip {
  const number = (name: string) => parseNumeric(element.getAttribute(name));
  const sourceStart = readMediaStart(element);
  const rate = readElementPlaybackRate(element);
  const loops = element.loop;
  const silenced = element.defaultMuted || element.closest(`[${names.hidden}]`) !== null;
  return {
    element,
    start,
    end,
    gain: Math.max(0, number(names.volume) ?? 1),
    fadeIn: number(names.fadeIn) ?? 0,
    fadeOut: number(names.fadeOut) ?? 0,
    silenced,
    audible: !silenced && (element instanceof HTMLAudioElement || element.getAttribute(names.hasAudio) !== 'false'),
    loops,
    sourceTimeAt(time) {
      const passed = Math.max(0, time - start) * rate;
      const turn = element.duration - sourceStart;
      return sourceStart + (loops && turn > 0 && Number.isFinite(turn) ? passed % turn : passed);
    },
    rateAt: () => rate,
  };
}
