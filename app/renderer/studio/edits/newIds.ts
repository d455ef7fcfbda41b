import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';

/**
 * Ids for clips that an edit is about to make: they are chosen before the file is written, so that the next edit can
 * speak of them at once. `html` is the page as it was last read.
 */
export function createIdFinder(html: string, elements: readonly TimelineElement[]): (like: string) => string {
  const taken = new Set(elements.map(({ domId }) => domId));
  const isTaken = (id: string) =>
    taken.has(id) || [`id="${id}"`, `id='${id}'`, `id=${id} `, `id=${id}>`].some((named) => html.includes(named));
  return (like) => {
    const name = like.replace(/-\d+$/, '');
    let id = like;
    for (let number = 2; isTaken(id); number += 1) id = `${name}-${number}`;
    taken.add(id);
    return id;
  };
}
