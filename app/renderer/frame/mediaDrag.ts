import type { DragEvent } from 'react';
import { MEDIA_DRAG, parseMediaDrag, type MediaDrag } from '@vantora/studio-contracts/dragTypes.ts';

/** JSON list, beside the first medium as `MEDIA_DRAG`. */
const listType = `${MEDIA_DRAG}-list`;

/** The hand takes the picture along, without the words below it: those would stand on a plate of the system's colour. */
export function beginMediaDrag(event: DragEvent<HTMLElement>, media: MediaDrag[]): void {
  const { clientX, clientY, currentTarget, dataTransfer: data } = event;
  const picture = currentTarget.querySelector('[data-picture-tile]');
  const { left = 0, top = 0 } = picture?.getBoundingClientRect() ?? {};
  if (picture) data.setDragImage(picture, clientX - left, clientY - top);
  if (!media[0]) return;
  data.setData(MEDIA_DRAG, JSON.stringify(media[0]));
  data.setData(listType, JSON.stringify(media));
}

/** While a drag is over the page its data cannot be read, only this. */
export function isMediaDrag(data: DataTransfer | null): boolean {
  return data?.types.includes(MEDIA_DRAG) ?? false;
}

export function readMediaDragList(data: DataTransfer): MediaDrag[] {
  const texts = listedTexts(data.getData(listType)) ?? [data.getData(MEDIA_DRAG)];
  return texts.map(parseMediaDrag).filter((medium) => medium !== null);
}

function listedTexts(text: string): string[] | undefined {
  try {
    const list: unknown = JSON.parse(text);
    return Array.isArray(list) ? list.map((item) => JSON.stringify(item)) : undefined;
  } catch {
    return undefined;
  }
}
