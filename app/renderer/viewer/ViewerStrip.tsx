/*
 * Draws a row of small tiles for the files of the set, marks the current one and scrolls it to the
 * middle. A press gives the tile's place to showInViewer, and the new place comes back as `at`.
 * StripPicture shows an icon until its tile has come near and the file's facts are there.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import { useEffect, useRef, useState } from 'react';
import type { ViewerFile } from '../frame/hosts/hosts.ts';
import { fileName, isPage } from '../media/fileWords.ts';
import { MediaPicture } from '../media/MediaPicture.tsx';
import { useFilm } from '../studio/FilmContext.ts';
import type { FileFacts } from './useFileFacts.ts';
import { showInViewer } from './viewerStore.ts';

interface ViewerStripProps {
  files: readonly ViewerFile[];
  at: number;
  facts: FileFacts | undefined;
}

/** All of the set, small. The arrow keys go through it, so that no tile is a stop of its own. */
export function ViewerStrip({ files, at, facts }: ViewerStripProps) {
  const row = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const all = row.current!;
    // The buttons are the row's only child elements and stand in the order of `files`, so the
    // place is also the index. The `before` and `after` that centre a short row are
    // pseudo-elements and do not count; a real element put ahead of the tiles would shift it.
    const tile = all.children[at] as HTMLElement;
    // A tile 60 wide at 660 in a row 800 wide gives 660 - 400 + 30 = 290. `offsetLeft` counts from
    // the row because the row is `relative`. Near the ends the browser holds the value within its
    // range, so the first tile gives 0.
    all.scrollLeft = tile.offsetLeft - all.clientWidth / 2 + tile.offsetWidth / 2;
  }, [at]);
  return (
    <div
      ref={row}
      role="group"
      aria-label="Files"
      className="relative flex h-[62px] flex-none items-center gap-1.5 overflow-x-auto px-2.5 [scrollbar-width:none] before:m-auto after:m-auto"
    >
      {files.map(({ path, label }, place) => (
        <button
          key={path}
          type="button"
          tabIndex={-1}
          aria-label={label || fileName(path)}
          aria-current={place === at || undefined}
          onClick={() => showInViewer(place)}
          className="h-[38px] w-[60px] flex-none rounded-[8px] opacity-50 transition-opacity hover:opacity-100 aria-current:opacity-100 aria-current:outline-2 aria-current:outline-offset-2 aria-current:outline-ink"
        >
          <StripPicture path={path} file={facts?.get(path)} />
        </button>
      ))}
    </div>
  );
}

/** Nothing is read of a file that nobody has come near. */
function StripPicture({ path, file }: { path: string; file: ListedMedia | undefined }) {
  const { id } = useFilm();
  const place = useRef<HTMLSpanElement>(null);
  const [near, setNear] = useState(false);
  useEffect(() => {
    // Only ever turns to true, so a picture that was once shown stays when its tile is scrolled
    // away.
    const observer = new IntersectionObserver(([entry]) => entry!.isIntersecting && setNear(true), {
      rootMargin: '0px 300px',
    });
    observer.observe(place.current!);
    return () => observer.disconnect();
  }, []);
  return (
    <span ref={place} className="block size-full overflow-hidden rounded-[8px] bg-sunk">
      {near && file && file.kind !== 'other' ? (
        <MediaPicture bare item={file} projectId={id} className="size-full" />
      ) : (
        <span className="grid size-full place-items-center text-ink-2">
          <Icon name={isPage(path) ? 'globe' : 'file'} />
        </span>
      )}
    </span>
  );
}
