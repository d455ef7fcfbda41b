import { flyTo } from './flyTo.ts';

/** What the person takes from the shelf goes to where their message names it. `key`: of its pill. */
export function flyIntoMessage(item: string, key: string): void {
  const picture = document.querySelector<HTMLElement>(`[data-shelf-item="${CSS.escape(item)}"] [data-picture-tile]`);
  if (picture) flyTo(picture, () => document.querySelector(`[data-attach-path="${CSS.escape(key)}"]`));
}
