import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import { memo, useLayoutEffect, useRef, useState } from 'react';
import { beginMediaDrag } from '../../frame/mediaDrag.ts';
import { FindMissing } from '../../media/FindMissing.tsx';
import { MediaPicture } from '../../media/MediaPicture.tsx';
import { showShelfItem } from '../../media/ShelfItemPreview.tsx';
import { openClip } from '../../studio/tabs/stageTabs.ts';
import { useTimelineDock } from '../../studio/layout/timelineDock.ts';
import { MediaMenu } from '../../chat/files/MediaMenu.tsx';
import { MediaRenameBox } from '../../media/MediaRenameBox.tsx';
import { CutName } from '@vantora/kit/marks/CutName.tsx';

interface ShelfTileProps {
  item: ListedMedia;
  projectId: string;
  projectPath: string;
  /** It just came in. */
  arrived: boolean;
}

/** A file that was renamed from the keys has a new tile, which takes the focus. */
let focusAfter: string | undefined;

export const ShelfTile = memo(function ShelfTile({ item, projectId, projectPath, arrived }: ShelfTileProps) {
  const { path, name, kind, missing, description } = item;
  const picture = (
    <MediaPicture
      item={item}
      projectId={projectId}
      chosen={arrived}
      className="mb-[3px] aspect-16/10 -outline-offset-2!"
    />
  );
  const [renaming, setRenaming] = useState(false);
  const whole = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (renaming || focusAfter !== path) return;
    focusAfter = undefined;
    whole.current!.querySelector('button')?.focus();
  }, [path, renaming]);
  const tile = (
    <div
      draggable={!missing}
      title={missing ? `${path} is not there. Press to find it.` : [name, description].filter(Boolean).join('\n')}
      onDragStart={(event) => {
        beginMediaDrag(event, [{ source: 'project', path, kind, name }]);
        useTimelineDock.setState({ open: true });
      }}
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
      {!renaming && <CutName name={name} className="leading-[15px]" />}
    </div>
  );
  const removal = { blocked: item.usedCount > 0 ? 'The film uses it. Delete its clips first.' : null };
  return (
    <div ref={whole} data-wide={renaming || undefined} className="text-micro text-ink-2">
      {missing ? (
        tile
      ) : (
        <MediaMenu path={path} removal={removal} onRename={() => setRenaming(true)}>
          {tile}
        </MediaMenu>
      )}
      {renaming && (
        <MediaRenameBox
          projectId={projectId}
          path={path}
          onDone={(now, byKey) => {
            focusAfter = byKey ? now : undefined;
            setRenaming(false);
          }}
        />
      )}
    </div>
  );
});
