import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../../contract/names.ts';
import { readSpeed, sourceTimeAt } from '../../lanes/rateLane.ts';
import { readClipTiming } from '../../timing/clipTiming.ts';
import { readElementPlaybackRate, readMediaStart } from '../../timing/mediaTiming.ts';

/** The seconds of its file that a clip plays; without an end it goes on until the file's. Nothing for one that loops. */
export function playedSpanOf(video: HtmlElement): { start: Seconds; end: Seconds | null } | null {
  if (video.hasAttribute('loop')) return null;
  const start = readMediaStart(video);
  const { duration } = readClipTiming(video, { defaultStart: 0 });
  const rate = readSpeed(video.getAttribute(ATTRIBUTE.automation)) ?? readElementPlaybackRate(video);
  return { start, end: duration !== null && duration > 0 ? start + sourceTimeAt(rate, duration) : null };
}
