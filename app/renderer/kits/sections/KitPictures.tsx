/*
 * Draws the pictures of a brand kit as titled groups of tiles, and gives rows in file lists a
 * small thumb or a sign. A tile and a thumb both get their image through useSeenMedia, which ties
 * the request for a file to the button coming into view and turns a failed load into a null
 * address. A click hands the name and the served address to showPicture, which opens the viewer.
 * The same served address is used for the small image and the large one, so a button without an
 * address stays disabled.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { useRef, useState } from 'react';
import { useKitMedia } from '../kitMedia.ts';
import { kitFiles, notRemoved, screenshots, type KitFile } from '../kitRecord.ts';
import { RemoveOrRestore } from '../page/sectionParts.tsx';
import { useSeen } from '../useSeen.ts';
import { showPicture } from './PictureViewer.tsx';

interface PictureGroup {
  title: string;
  rows: KitFile[];
}

/**
 * Path and name must both be of kind image or other, and at least one of them of kind image. An
 * image path with a name of kind other passes, an image path with a video name is refused, and so
 * are two of kind other.
 */
export const isPicture = ({ name, path }: KitFile): boolean =>
  [kindOf(path), kindOf(name)].every((kind) => kind === 'image' || kind === 'other') &&
  (kindOf(path) === 'image' || kindOf(name) === 'image');

/**
 * Removed items are taken out before the groups are counted, and a group left without rows is
 * dropped, so an empty array means that there is nothing to show.
 */
export function pictureGroups(kit: BrandKit): PictureGroup[] {
  return [
    { title: 'Screenshots', rows: notRemoved(kit, screenshots(kit)) },
    { title: 'Other pictures', rows: notRemoved(kit, kitFiles(kit)).filter(isPicture) },
  ].filter(({ rows }) => rows.length > 0);
}

export function KitPictureGroups({ editing, kit }: { kit: BrandKit; editing: boolean }) {
  const groups = pictureGroups(kit);
  if (groups.length === 0) return <p className="text-read text-ink-3">No pictures yet.</p>;
  return (
    <div className="grid gap-4">
      {groups.map(({ rows, title }) => (
        <section key={title} aria-label={title}>
          <h3 className="mb-1.5 text-tool text-ink-2">
            {title} <span className="figures text-ink-3">{rows.length}</span>
          </h3>
          <ul className="grid grid-cols-[repeat(auto-fill,minmax(132px,1fr))] gap-2.5">
            {rows.map((row) => (
              <li key={row.itemId} className="group/item relative">
                <KitPictureTile row={row} />
                {editing && (
                  <span className="absolute top-1.5 right-1.5 opacity-0 transition-opacity group-focus-within/item:opacity-100 group-hover/item:opacity-100">
                    <RemoveOrRestore kit={kit} id={row.itemId} name={row.name} />
                  </span>
                )}
              </li>
            ))}
          </ul>
        </section>
      ))}
    </div>
  );
}

/** Nothing is asked for a picture before it has been in view. */
function useSeenMedia(path: string) {
  // The caller has to put this ref on its button: useSeen watches that element, and the file is
  // asked for on its answer.
  const tile = useRef<HTMLButtonElement>(null);
  const isSeen = useSeen(tile);
  // With undefined in place of the path the hook can be called on each render, as React requires,
  // before there is anything to load.
  const served = useKitMedia(isSeen ? path : undefined);
  // Set by the image's onError and not reset here, so a file that failed once stays failed while
  // its tile is mounted.
  const [hasFailed, setFailed] = useState(false);
  // A null address means that there is no picture to show, another empty one that there is none so
  // far. Callers tell the two apart with a strict test for null.
  return { tile, isSeen, address: hasFailed ? null : served, fail: () => setFailed(true) };
}

function KitPictureTile({ row }: { row: KitFile }) {
  const { address, fail, isSeen, tile } = useSeenMedia(row.path);
  return (
    <button
      ref={tile}
      type="button"
      aria-label={`View ${row.name} full size`}
      disabled={!address}
      onClick={() => address && showPicture(row.name, address)}
      className="block aspect-video w-full cursor-zoom-in overflow-hidden rounded-control bg-hover text-tool text-ink-3 disabled:cursor-default"
    >
      {address && (
        <img
          src={address}
          alt=""
          loading="lazy"
          draggable={false}
          className="size-full object-cover object-top"
          onError={fail}
        />
      )}
      {isSeen && address === null && 'Preview unavailable'}
    </button>
  );
}

/** A file whose name says nothing of its kind is taken for a picture until it fails to be one. */
export function KitFileThumb({ row }: { row: KitFile }) {
  // A row counts as a video if its name, note or path says so, and video is tested before audio
  // and font. A missing note becomes an empty text, so kindOf gets a string each time.
  const kinds = [row.name, row.note ?? '', row.path].map(kindOf);
  if (kinds.includes('video')) return <FileSign name="film" />;
  if (kinds.includes('audio') || kinds.includes('font')) return <FileSign name="file" />;
  return <PictureThumb row={row} />;
}

export function FileSign({ name }: { name: 'film' | 'file' | 'folder' }) {
  return (
    <span className="grid h-9 w-16 flex-none place-items-center rounded-clip bg-hover text-ink-2">
      <Icon name={name} />
    </span>
  );
}

function PictureThumb({ row }: { row: KitFile }) {
  const { address, fail, tile } = useSeenMedia(row.path);
  // Once the address is null the whole button gives way to the file sign, so nothing is left to
  // click. The tile above keeps its button and writes a message in it.
  if (address === null) return <FileSign name="file" />;
  return (
    <button
      ref={tile}
      type="button"
      aria-label={`View ${row.name} full size`}
      disabled={!address}
      onClick={() => address && showPicture(row.name, address)}
      className="h-9 w-16 flex-none cursor-zoom-in overflow-hidden rounded-clip bg-hover"
    >
      {address && <img src={address} alt="" className="size-full object-cover" onError={fail} />}
    </button>
  );
}
