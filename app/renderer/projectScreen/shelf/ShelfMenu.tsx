/*
 * Wraps a trigger in a context menu for one file of the open film. Adding goes through the film's
 * edits, while showing and removing go straight to the desktop. Those two report a failure as a
 * media notice, since the menu has no place of its own to show one.
 */
import { ContextMenu } from '@vantora/kit/popups/ContextMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import type { ReactElement } from 'react';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { failureSentence } from '../../frame/reports.ts';
import { useFilm } from '../../studio/FilmContext.ts';

interface ShelfMenuProps {
  item: ListedMedia;
  /** What answers the secondary click. */
  trigger: ReactElement;
}

/** What can be done with a file of the film's media. */
export function ShelfMenu({ item: { path, kind, name, usedCount }, trigger }: ShelfMenuProps) {
  const { path: project, edits } = useFilm();
  // Only a failure is told. The result of the work is not looked at, so a removal answered with
  // false shows nothing.
  const tell = (work: Promise<unknown>) =>
    void work.catch((failure: unknown) => noticeChannel('media').showNotice(failureSentence(failure), 'error'));
  // Only these three kinds can be put on the timeline. For others, such as fonts, the entry is
  // left out and not just blocked.
  const isClip = kind === 'video' || kind === 'audio' || kind === 'image';
  return (
    <ContextMenu trigger={trigger} aria-label={name}>
      {isClip && (
        <MenuItem
          blocked={edits.timelineBlockReason()}
          onClick={() => void edits.onMediaDrop([{ source: 'project', path, kind, name }])}
        >
          Add at the playhead
        </MenuItem>
      )}
      {/* A browser tab shows no folders. */}
      {'reveal' in desktop.media && (
        <MenuItem onClick={() => tell(desktop.media.reveal(project, path))}>Show in its folder</MenuItem>
      )}
      <MenuSeparator />
      <MenuItem
        tone="danger"
        blocked={usedCount > 0 ? 'The film uses it. Delete its clips first.' : null}
        onClick={() => tell(desktop.media.remove(project, path))}
      >
        Remove from the film’s media
      </MenuItem>
    </ContextMenu>
  );
}
