import { CutName } from '@vantora/kit/marks/CutName.tsx';
import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import { memo, useLayoutEffect, useRef } from 'react';
import { MediaMenu } from '../../chat/files/MediaMenu.tsx';
import { FindMissing } from '../../media/FindMissing.tsx';
import { MediaPicture } from '../../media/MediaPicture.tsx';
import { MediaRenameBox } from '../../media/MediaRenameBox.tsx';
import type { ShelfActions } from './shelfActions.ts';

export interface ShelfItemProps {
  item: ListedMedia;
  project: { id: string; path: string };
  actions: ShelfActions;
  /** It just came in. */
  arrived: boolean;
  chosen: boolean;
  renaming: boolean;
  /** It takes the focus once it is drawn. */
  takesFocus: boolean;
}

export const hoverOf = ({ description, missing, name, path }: ListedMedia) =>
  missing ? `${path} is not there. Press to find it.` : [name, description].filter(Boolean).join('\n');

export const removalOf = ({ path, usedCount }: ListedMedia, { remove }: ShelfActions) => ({
  onRemove: () => remove(path),
  blocked: usedCount > 0 ? 'The film uses it. Delete its clips first.' : null,
});

export const ShelfTile = memo(function ShelfTile(props: ShelfItemProps) {
  const { actions, arrived, chosen, item, project, renaming, takesFocus } = props;
  const { missing, name, path } = item;
  const picture = (
    <MediaPicture
      item={item}
      projectId={project.id}
      chosen={arrived || chosen}
      className="mb-[3px] aspect-16/10 -outline-offset-2!"
    />
  );
  const whole = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (takesFocus && !renaming) whole.current!.querySelector('button')?.focus();
  }, [takesFocus, renaming]);
  const tile = (
    <div draggable={!missing} title={hoverOf(item)} onDragStart={(event) => actions.drag(event, path, item)}>
      {missing ? (
        <FindMissing item={item} project={project}>
          <button type="button" aria-label={`Find ${name}`} className="block w-full text-left">
            {picture}
          </button>
        </FindMissing>
      ) : (
        <button
          type="button"
          data-opens
          aria-label={`Show ${name}${chosen ? ', selected' : ''}`}
          onClick={({ shiftKey }) => actions.open(item, shiftKey)}
          className="block w-full text-left"
        >
          {picture}
        </button>
      )}
      {!renaming && <CutName name={name} className="leading-[15px]" />}
    </div>
  );
  return (
    <div ref={whole} data-shelf-item={path} data-wide={renaming || undefined} className="text-micro text-ink-2">
      {missing ? (
        tile
      ) : (
        <MediaMenu
          path={path}
          removal={removalOf(item, actions)}
          onShow={() => actions.view(item)}
          onRename={() => actions.rename(path)}
          moving={{
            folders: () => actions.placesFor(path, false),
            onMove: (folder) => actions.move(path, folder, false),
          }}
        >
          {tile}
        </MediaMenu>
      )}
      {renaming && (
        <MediaRenameBox projectId={project.id} path={path} onDone={(now, byKey) => actions.renamed(path, now, byKey)} />
      )}
    </div>
  );
});
