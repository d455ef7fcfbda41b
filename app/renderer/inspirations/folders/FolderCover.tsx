import type { Inspiration } from '@vantora/studio-contracts/bridge/areas/inspirations.ts';
import { pictureOf } from '../savedStore.ts';

/** What of the box each picture fills, by how many there are. */
const places = [[''], ['row-span-2', 'row-span-2'], ['row-span-2', '', ''], ['', '', '', '']];

/** The first pictures of what lies in a folder. */
export function FolderCover({ inspirations }: { inspirations: readonly Inspiration[] }) {
  const pictures = inspirations.flatMap((one) => pictureOf(one) ?? []).slice(0, 4);
  const spans = places[pictures.length - 1] ?? [];
  return (
    <span
      className={`grid aspect-4/3 overflow-hidden rounded-panel bg-sunk ${pictures.length > 1 ? 'grid-cols-2 grid-rows-2 gap-px' : ''}`}
    >
      {pictures.map((picture, place) => (
        <img
          // Two may have the same picture.
          key={place}
          alt=""
          src={picture}
          draggable={false}
          className={`size-full min-h-0 object-cover ${spans[place]}`}
        />
      ))}
    </span>
  );
}

/** The same on a chip. */
export function FolderChipCover({ inspirations }: { inspirations: readonly Inspiration[] }) {
  const pictures = inspirations.flatMap((one) => pictureOf(one) ?? []).slice(0, 2);
  return (
    <span
      className={`grid size-[22px] flex-none overflow-hidden rounded-clip bg-sunk ${pictures.length > 1 ? 'grid-cols-2' : ''}`}
    >
      {pictures.map((picture, place) => (
        <img key={place} alt="" src={picture} draggable={false} className="size-full min-w-0 object-cover" />
      ))}
    </span>
  );
}
