import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';

/** What a clip is known by across the page. */
export const keyOf = ({ key, id }: Pick<TimelineElement, 'key' | 'id'>): string => key || id;

/** The file that a clip, or anything else of the film, is written in. */
export const fileOf = ({ sourceFile }: Pick<TimelineElement, 'sourceFile'>): ProjectPath => sourceFile ?? FILM_PAGE;

/** How to find a clip again in its file; undefined for one that nothing points at. */
export function targetOf({
  domId,
  vnaId,
  selector,
  selectorIndex,
  sourceFile,
}: TimelineElement): PatchTarget | undefined {
  if (!domId && !vnaId && !selector) return undefined;
  return {
    ...(domId && { id: domId }),
    ...(vnaId && { vnaId }),
    ...(selector && { selector }),
    ...(selectorIndex !== undefined && { selectorIndex }),
    ...(sourceFile && { sourceFile }),
  };
}
