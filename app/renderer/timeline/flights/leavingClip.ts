import { clipLook } from '@vantora/kit/pieces/clipLook.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { kindOf } from '../../studio/tracks/clipKind.ts';
import { restPoint, type ClipFlight } from './clipFlight.ts';

/** Pixels that it rises as it fades. */
const RISE = 16;

/** A clip as its colour and its name, for the time of a show. */
export function clipBlock(clip: TimelineElement, place: string): HTMLElement {
  const { body, ink } = clipLook[kindOf(clip)];
  const block = document.createElement('div');
  block.ariaHidden = 'true';
  block.dataset.clipLeft = '';
  block.className = `pointer-events-none flex items-center overflow-hidden rounded-clip px-[7px] whitespace-nowrap text-micro font-medium cut-tight ${place} ${body} ${ink}`;
  block.textContent = clip.label;
  return block;
}

/** A clip that the film has no more, seen once again as it goes. Undefined where its row went with it. */
export function leavingClip(clip: TimelineElement): ClipFlight | undefined {
  const lane = document.querySelector<HTMLElement>(`[data-timeline-row="${clip.track}"] > :last-child`);
  if (!lane) return undefined;
  const left = clipBlock(clip, 'absolute inset-y-0 z-6');
  left.style.left = `calc(var(--pps) * ${clip.start} * 1px)`;
  left.style.width = `max(3px, calc(var(--pps) * ${clip.duration} * 1px))`;
  lane.append(left);
  return {
    kind: 'leave',
    show(travel) {
      left.style.opacity = String(1 - travel);
      left.style.transform = `translateY(${-RISE * travel}px)`;
    },
    point(travel) {
      const { x, y } = restPoint(lane, clip);
      return { x, y: y - RISE * travel };
    },
    release: () => left.remove(),
  };
}
