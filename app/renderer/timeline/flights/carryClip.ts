import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { between, easeInOut } from '../../guide/easings.ts';
import { forFrames } from '../../guide/frames.ts';
import type { Guide } from '../../guide/guideHand.ts';
import type { ClipFlight } from './clipFlight.ts';
import { clipBlock } from './leavingClip.ts';

/** Milliseconds. */
const LASTS = 520;

/**
 * A new clip comes to its place in the hand, from wherever that is: above the timeline, which would cut off its own strip.
 * Answers whether it is there.
 */
export async function carryClip(
  { clip, element, flight }: { clip: TimelineElement; element: HTMLElement; flight: ClipFlight },
  guide: Guide,
  signal: AbortSignal,
): Promise<boolean> {
  const from = guide.at();
  const block = clipBlock(clip, 'fixed top-0 left-0 z-(--layer-nib) origin-left shadow-pop');
  block.style.width = `${element.offsetWidth}px`;
  block.style.height = `${element.offsetHeight}px`;
  document.body.append(block);
  await forFrames(LASTS, signal, (progress) => {
    const way = easeInOut(progress);
    const to = flight.point(1, 0);
    const lane = element.parentElement!.getBoundingClientRect();
    const at = { x: between(from.x, to.x, way), y: between(from.y, to.y, way) };
    const [left, top] = [at.x + lane.left + element.offsetLeft - to.x, at.y + lane.top + element.offsetTop - to.y];
    block.style.translate = `${left}px ${top}px`;
    block.style.scale = String(between(0.7, 1, way));
    guide.steer(at);
  });
  block.remove();
  return !signal.aborted && guide.holds();
}
