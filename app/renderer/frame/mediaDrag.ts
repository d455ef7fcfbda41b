import { MEDIA_DRAG, parseMediaDrag, type MediaDrag } from '@vantora/studio-contracts/dragTypes.ts';

/** JSON list, beside the first medium as `MEDIA_DRAG`. */
const listType = `${MEDIA_DRAG}-list`;

export function writeMediaDragPayload(data: DataTransfer, media: MediaDrag[]): void {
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
