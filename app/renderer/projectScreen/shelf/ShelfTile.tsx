import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import { memo } from 'react';
import { writeMediaDragPayload } from '../../frame/mediaDrag.ts';
import { FindMissing } from '../../media/FindMissing.tsx';
import { MediaPicture } from '../../media/MediaPicture.tsx';
import { showShelfItem } from '../../stage/ShelfItemPreview.tsx';
import { openClip } from '../tabs/stageTabs.ts';
import { useTimelineDock } from '../timelineDock.ts';
import { ShelfMenu } from './ShelfMenu.tsx';

interface ShelfTileProps {
  item: ListedMedia;
  projectId: string;
  projectPath: string;
  /** It just came in. */
  arrived: boolean;
}

export const ShelfTile = memo(function ShelfTile({ item, projectId, projectPath, arrived }: ShelfTileProps) {
  const { path, name, kind, missing, description } = item;
  const picture = <MediaPicture item={item} projectId={projectId} chosen={arrived} className="mb-[3px] aspect-16/10" />;
  const tile = (
    <li
      draggable={!missing}
      title={missing ? `${path} is not there. Press to find it.` : [name, description].filter(Boolean).join('\n')}
      onDragStart={({ dataTransfer }) => {
        writeMediaDragPayload(dataTransfer, [{ source: 'project', path, kind, name }]);
        useTimelineDock.setState({ open: true });
      }}
      className="min-w-0 text-micro text-ink-2 [contain-intrinsic-size:auto_80px] [content-visibility:auto]"
    >
      {missing ? (
        <FindMissing item={item} project={{ id: projectId, path: projectPath }}>
          <button type="button" aria-label={`Find ${name}`} className="block w-full text-left">
            {picture}
          </button>
        </FindMissing>
      ) : kind === 'video' || kind === 'image' || kind === 'audio' ? (
        <button
          type="button"
          aria-label={`Show ${name}`}
          onClick={({ shiftKey }) =>
            kind === 'video'
              ? openClip(projectPath, { path, label: name }, shiftKey)
              : showShelfItem({ kind, path, name })
          }
          className="block w-full text-left"
        >
          {picture}
        </button>
      ) : (
        picture
      )}
      <span className="block truncate leading-[15px]">{name}</span>
    </li>
  );
  return missing ? tile : <ShelfMenu item={item} trigger={tile} />;
});
