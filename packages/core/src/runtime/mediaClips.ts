import { AUDIO_GROUP_TAG, COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';
import { parseNumeric } from '../contract/startExpression.ts';
import { laneValueAt, readLanes, type Lane } from '../lanes/automation.ts';
import { sourceTimeAt, type Rate } from '../lanes/rateLane.ts';
import { readElementPlaybackRate, readLoopOffset, readMediaStart } from '../timing/mediaTiming.ts';
import { groupNamed } from './groups.ts';
import { scriptedVolume, writtenVolume } from './scriptedVolume.ts';

/** One piece of video or sound on the film's clock. Seconds. */
export interface MediaClip {
  element: HTMLMediaElement;
  /** From here its lanes count: before `start` where its scene is entered part of the way through. */
  begun: number;
  start: number;
  end: number;
  /** Its picture may stay for a while after its sound has ended. */
  seenUntil: number;
  fadeIn: number;
  fadeOut: number;
  /** Written as silent, or hidden together with its picture. */
  silenced: boolean;
  audible: boolean;
  loops: boolean;
  /** The volume at a second of the film, that of the clip's group included, without fades. */
  gainAt: (time: number) => number;
  /** Which second of the file plays at a second of the film, and how fast it passes there. */
  sourceTimeAt: (time: number) => number;
  rateAt: (time: number) => number;
}

export function readMediaClip(element: HTMLMediaElement, begun: number, start: number, end: number): MediaClip {
  const number = (name: string) => parseNumeric(element.getAttribute(name));
  const sourceStart = readMediaStart(element);
  const rate: Rate = laneOf(element, 'rate') ?? readElementPlaybackRate(element);
  const group = groupOf(element);
  const silenced =
    element.defaultMuted || element.closest(`[${names.hidden}]`) !== null || group?.hasAttribute(names.hidden) === true;
  const loops = element.loop;
  const loopOffset = readLoopOffset(element);
  const own = gainOf(element);
  const shared = group ? gainOf(group) : () => 1;
  return {
    element,
    begun,
    start,
    end,
    seenUntil: end,
    fadeIn: begun < start ? 0 : (number(names.fadeIn) ?? 0),
    fadeOut: number(names.fadeOut) ?? 0,
    silenced,
    audible: !silenced && (element instanceof HTMLAudioElement || element.getAttribute(names.hasAudio) !== 'false'),
    loops,
    gainAt: (time) => own(time - begun) * shared(time),
    sourceTimeAt(time) {
      const passed = loopOffset + sourceTimeAt(rate, Math.max(0, time - begun));
      const turn = element.duration - sourceStart;
      return sourceStart + (loops && turn > 0 && Number.isFinite(turn) ? passed % turn : passed);
    },
    rateAt: (time) => (typeof rate === 'number' ? rate : (laneValueAt(rate, time - begun, 'log') ?? 1)),
  };
}

export const groupOf = (element: Element): Element | null =>
  groupNamed(element, AUDIO_GROUP_TAG, element.getAttribute(names.audioGroup));

/** A lane wins over what a script does to the volume. */
function gainOf(element: Element): (time: number) => number {
  const lane = laneOf(element, 'volume');
  if (!lane) return () => scriptedVolume(element);
  const gain = writtenVolume(element);
  return (time) => gain * Math.max(0, laneValueAt(lane, time) ?? 1);
}

const laneOf = (element: Element, target: 'rate' | 'volume') =>
  lanesOf(element).find((lane) => lane.target === target && lane.points.length > 0);

export const lanesOf = (element: Element): Lane[] => readLanes(element.getAttribute(names.automation));
