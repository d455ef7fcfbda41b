/*
 * Cuts the clips' elements out of the markup first, then edits the timeline script of what
 * remains, and returns the new text without saving it.
 */
import { removeTweensOf } from '@vantora/core/gsap/writeTweens.ts';
import { removeElements } from '@vantora/core/source/patchElement.ts';
import { editTimelineScript } from '@vantora/core/source/timelineScript.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { targetOf } from '../clipKey.ts';

/** Takes clips out of their file's text, with the tweens that moved nothing else. */
export function removeClips(html: string, clips: readonly TimelineElement[]): string {
  const targets = clips.map(targetOf).filter((target) => target !== undefined);
  // A clip without a `domId` adds no selector, so no tween is looked for on its account.
  const selectors = new Set(clips.flatMap(({ domId }) => (domId ? [`#${domId}`] : [])));
  return editTimelineScript(removeElements(html, targets), (script) => removeTweensOf(script, selectors));
}
