import { Badge } from '@vantora/kit/marks/Badge.tsx';
import { clockDuration } from '@vantora/kit/marks/filmTime.ts';
import { PictureTile } from '@vantora/kit/pieces/PictureTile.tsx';
import { memo, useState } from 'react';
import { writeMediaDragPayload } from '../../frame/mediaDrag.ts';
import { useFileAddress } from '../../studio/frameToken.ts';
import { SoundWave } from '../../timeline/view/SoundWave.tsx';
import type { ShelfItem } from './shelfMedia.ts';

interface ShelfTileProps {
  item: ShelfItem;
  projectId: string;
  /** It just came in. */
  arrived: boolean;
}

/** Badges on a picture of this size. */
const small = '-m-0.5 h-[15px]! rounded-[4px]! px-1! text-[10px]!';

export const ShelfTile = memo(function ShelfTile({ item, projectId, arrived }: ShelfTileProps) {
  const { path, name, kind, used } = item;
  const [seconds, setSeconds] = useState<number>();
  const src = useFileAddress(projectId)(path);
  const duration = clockDuration(seconds);
  return (
    <li
      draggable
      title={name}
      onDragStart={({ dataTransfer }) => writeMediaDragPayload(dataTransfer, [{ source: 'project', path, kind, name }])}
      className="min-w-0 text-micro text-ink-2 [contain-intrinsic-size:auto_80px] [content-visibility:auto]"
    >
      <PictureTile
        src={kind === 'image' ? src : null}
        chosen={arrived}
        className="mb-[3px] aspect-16/10"
        topLeft={
          used && (
            <Badge tone="picture" className={small}>
              In video
            </Badge>
          )
        }
        bottomRight={
          duration && (
            <Badge tone="picture" className={small}>
              {duration}
            </Badge>
          )
        }
      >
        {kind === 'video' && src && (
          <video
            muted
            preload="metadata"
            // A moment past the start: many recordings begin black.
            src={`${src}#t=0.5`}
            className="size-full object-cover"
            onLoadedMetadata={({ currentTarget }) => setSeconds(currentTarget.duration)}
          />
        )}
        {kind === 'audio' && (
          <span className="absolute inset-0 bg-clip-sound px-[8%] py-[18%] text-clip-sound-edge">
            <SoundWave projectId={projectId} path={path} onDuration={setSeconds} />
          </span>
        )}
        {kind === 'font' && <span className="grid size-full place-items-center text-[26px] text-ink-2">Aa</span>}
      </PictureTile>
      <span className="block truncate leading-[15px]">{name}</span>
    </li>
  );
});
