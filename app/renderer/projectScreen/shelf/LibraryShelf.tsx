/*
 * Shows files from the library that this project does not have yet, narrowed by the search words.
 * The library is read when the shelf appears and again when the project's media change; what is
 * offered is worked out anew on each render. A file can be pressed, which hands it to `onUse`, or
 * dragged, which describes it by its `sha` as coming from the library. With nothing to offer, the
 * section is left out altogether.
 */
import { PREVIEW_PROXY_BOX_PARAM, PREVIEW_PROXY_PARAM, PREVIEW_PROXY_STILL_PARAM } from '@vantora/core/marks.ts';
import { FoldingSection } from '@vantora/kit/inspector/FoldingSection.tsx';
import { Badge } from '@vantora/kit/marks/Badge.tsx';
import { clockDuration } from '@vantora/kit/marks/filmTime.ts';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { PictureTile } from '@vantora/kit/pieces/PictureTile.tsx';
import type { LibraryFile } from '@vantora/studio-contracts/media/importRecords.ts';
import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import { useEffect, useState } from 'react';
import { beginMediaDrag } from '../../frame/mediaDrag.ts';
import { VirtualList } from '../../frame/VirtualList.tsx';
import { mediaIcons } from '../../media/mediaPicture.ts';
import { shelfGrid, shelfRow } from './shelfGrid.ts';

interface LibraryShelfProps {
  /** What the project has already is not offered again. */
  own: readonly ListedMedia[];
  /**
   * Has to be in lower case already: names are lowered before the comparison, this is not. `beach`
   * finds `Beach.mp4`, `Beach` does not.
   */
  wanted: string;
  scroller: HTMLElement | null;
  onUse: (file: LibraryFile) => void;
}

/** What the person has used before, in any film, at hand for this one. */
export function LibraryShelf({ own, wanted, scroller, onUse }: LibraryShelfProps) {
  const [files, setFiles] = useState<LibraryFile[]>([]);
  // `own` is compared by identity, so a caller that builds a new array for each render would start
  // a new reading each time. A failed reading is logged and leaves the files that were there.
  useEffect(() => {
    desktop.media.library().then(setFiles, (failure: unknown) => console.warn('[library]', failure));
  }, [own]);

  // Size and name together stand for a file. One of 2048 bytes named `a.mp4` becomes `2048 a.mp4`,
  // so a file of that name with another size is still offered.
  const has = new Set(own.map(({ name, sizeBytes }) => `${sizeBytes} ${name}`));
  const offered = files.filter(
    ({ name, sizeBytes }) => !has.has(`${sizeBytes} ${name}`) && name.toLowerCase().includes(wanted),
  );
  if (offered.length === 0) return null;
  return (
    <div className="mt-2">
      <FoldingSection title="Used before">
        <VirtualList
          items={offered}
          keyOf={({ sha }) => sha}
          scroller={scroller}
          rowHeight={shelfRow}
          className={shelfGrid}
        >
          {(file) => (
            <div
              draggable={file.kind !== 'font'}
              title={`${file.name}\nPress to add it to this film's media`}
              onDragStart={(event) => {
                const { sha, kind, name } = file;
                beginMediaDrag(event, [{ source: 'library', sha, kind, name }]);
              }}
              className="text-micro text-ink-2"
            >
              <button type="button" className="block w-full text-left" onClick={() => onUse(file)}>
                <LibraryPicture file={file} />
                <span className="block truncate leading-[15px]">{file.name}</span>
              </button>
            </div>
          )}
        </VirtualList>
      </FoldingSection>
    </div>
  );
}

function LibraryPicture({ file: { sha, kind, durationSeconds } }: { file: LibraryFile }) {
  const address = `/library/${sha}`;
  // Used for videos; an image is loaded from its plain address. A video of 12 seconds asks for the
  // still at 0.5, one of a second or less, or of unknown length, for the one at 0.
  const still = new URLSearchParams({
    [PREVIEW_PROXY_PARAM]: 'auto',
    [PREVIEW_PROXY_BOX_PARAM]: '320x320',
    // A moment past the start: many recordings begin black.
    [PREVIEW_PROXY_STILL_PARAM]: (durationSeconds ?? 0) > 1 ? '0.5' : '0',
  });
  const duration = clockDuration(durationSeconds ?? undefined);
  return (
    <PictureTile
      className="mb-[3px] aspect-16/10"
      bottomRight={
        duration && (
          <Badge tone="picture" className="-m-0.5 h-[15px]! rounded-[4px]! px-1! text-[10px]!">
            {duration}
          </Badge>
        )
      }
    >
      {(kind === 'image' || kind === 'video') && (
        <img
          alt=""
          loading="lazy"
          decoding="async"
          draggable={false}
          src={kind === 'video' ? `${address}?${still}` : address}
          className="size-full object-cover"
        />
      )}
      {kind !== 'image' && kind !== 'video' && (
        <span className="grid size-full place-items-center text-ink-2">
          <Icon name={mediaIcons[kind]} size={20} />
        </span>
      )}
    </PictureTile>
  );
}
