/** What plays, when its clip is cut: the second half goes on in its file or scene from where the first has stopped. */
import { elementsIn, type HtmlElement } from '@vantora/parsers/html/document.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { readLanes } from '../lanes/automation.ts';
import { laneAfter, sourceTimeAt } from '../lanes/rateLane.ts';
import { writeClipTiming } from '../timing/clipTiming.ts';
import {
  isMediaElement,
  mediaStartAttribute,
  readElementPlaybackRate,
  readLoopOffset,
  readMediaStart,
} from '../timing/mediaTiming.ts';
import { compositionAround, isHost, type StartTimeResolver } from '../timing/startTimeResolver.ts';
import type { OpenSource } from './openSource.ts';

/** Seconds on the clock of the clip's own composition. */
export interface Span {
  start: number;
  duration: number | null;
}

const round = (seconds: number) => Math.round(seconds * 1e6) / 1e6;

/** Ends a clip at a time. */
export function keepBefore(source: OpenSource, clip: HtmlElement, { start }: Span, time: number): void {
  writeClipTiming(source.writable(clip), { duration: round(time - start) });
  source.setAttribute(clip, ATTRIBUTE.fadeOut, null);
}

/** Begins a clip at a time, with what it would have been playing then. */
export function keepAfter(source: OpenSource, clip: HtmlElement, { start, duration }: Span, time: number): void {
  const played = time - start;
  writeClipTiming(source.writable(clip), {
    start: time,
    duration: duration === null ? null : round(duration - played),
  });
  for (const name of [ATTRIBUTE.fadeIn, ATTRIBUTE.derivedEnd, ATTRIBUTE.transition, ATTRIBUTE.transitionSeconds])
    source.setAttribute(clip, name, null);
  // Lanes that cannot be read go on both halves as they are.
  const lanes = readLanes(clip.getAttribute(ATTRIBUTE.automation));
  if (isMediaElement(clip)) {
    const rate = lanes.find(({ target, points }) => target === 'rate' && points.length > 0);
    const passed = sourceTimeAt(rate ?? readElementPlaybackRate(clip), played);
    if (clip.hasAttribute('loop'))
      source.setAttribute(clip, ATTRIBUTE.loopOffset, String(round(readLoopOffset(clip) + passed)));
    else source.setAttribute(clip, mediaStartAttribute(clip), String(round(readMediaStart(clip) + passed)));
  } else if (isHost(clip)) {
    source.setAttribute(clip, ATTRIBUTE.playbackStart, String(round(readMediaStart(clip) + played)));
  }
  if (lanes.length === 0) return;
  const rest = lanes.map((lane) => laneAfter(lane, played));
  source.setAttribute(clip, ATTRIBUTE.automation, JSON.stringify({ version: 1, lanes: rest }));
}

interface Half {
  source: OpenSource;
  /** The container that is cut, or its copy. */
  root: HtmlElement;
}

/**
 * A container hides what lies in it and does not silence it, so the media and scenes in its two halves are cut as well:
 * either half can then be moved or deleted with its own sound. Answers the ids of those that now end in the second.
 */
export function cutWhatPlaysInside(
  first: Half,
  second: Half,
  times: StartTimeResolver,
  { time, end }: { time: number; end: number | null },
): string[] {
  const copies = [...elementsIn(second.root)];
  // The times are all read before the first is changed, since one may count from another.
  const clips = [...elementsIn(first.root)].flatMap((clip, at) => {
    const plays = isMediaElement(clip) || isHost(clip);
    if (!plays || compositionAround(clip) !== compositionAround(first.root)) return [];
    const start = times.resolveMediaStartForElement(clip) - times.resolveHostStartForElement(clip);
    // A picture of unknown length is there for as long as its container.
    const shown = end === null || clip.localName === 'audio' ? null : Math.max(0, end - start);
    return [{ clip, copy: copies[at]!, span: { start, duration: times.resolveDurationForElement(clip) ?? shown } }];
  });
  return clips.flatMap(({ clip, copy, span }) => {
    if (span.start >= time) silence(first.source, clip);
    else if (span.start + (span.duration ?? Infinity) <= time) {
      silence(second.source, copy);
      return [];
    } else {
      keepAfter(second.source, copy, span, time);
      keepBefore(first.source, clip, span, time);
    }
    return clip.id === '' ? [] : [clip.id];
  });
}

/** It stays in the page, where layouts and scripts may count on it. */
function silence(source: OpenSource, clip: HtmlElement): void {
  source.setAttribute(clip, isMediaElement(clip) ? 'muted' : ATTRIBUTE.hidden, '');
  source.setAttribute(clip, ATTRIBUTE.hasAudio, null);
}
