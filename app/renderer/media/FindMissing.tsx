/*
 * Offers a menu for a media file that is gone: likely new places, other videos of the project, a
 * file from the disk, or removal of its clips. Each new place, picked or imported, goes through
 * relink, which has the desktop write the change before the caller hears of it. Work that can fail
 * runs inside tell, which turns an error into a notice. The likely places are asked for when the
 * menu opens, so its fixed entries can show before them.
 */
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuGroup } from '@vantora/kit/popups/MenuGroup.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { Submenu } from '@vantora/kit/popups/Submenu.tsx';
import type { GoneMedia } from '@vantora/studio-contracts/media/importRecords.ts';
import { extensionsOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import { useRef, useState, type ReactElement } from 'react';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { failureSentence } from '../frame/reports.ts';
import { keyOf } from '../studio/clipKey.ts';
import { useFilm } from '../studio/FilmContext.ts';
import { pathOfFile } from '../studio/frameToken.ts';
import { importFiles } from '../studio/saves/importFiles.ts';
import { useStudio } from '../studio/store/studioStore.ts';

interface FindMissingProps {
  item: Pick<ListedMedia, 'kind' | 'name' | 'path'>;
  project: { id: string; path: string };
  /** Gets the place that the film names now. */
  onFound?: (path: string) => void;
  /** What opens the menu. */
  children: ReactElement;
}

/** Where a file that the film uses has gone: one press, and the film names its new place, or does without it. */
export function FindMissing({ item, project, onFound, children }: FindMissingProps) {
  const [found, setFound] = useState<GoneMedia>();
  // The input stands beside the menu, not in it, so it does not depend on the menu's content
  // staying mounted while a file is chosen.
  const picker = useRef<HTMLInputElement>(null);
  const { edits } = useFilm();

  // Never rejects because of the work, which is why callers may drop its promise with `void`.
  async function tell(work: () => Promise<unknown>) {
    try {
      await work();
    } catch (failure) {
      noticeChannel('media').showNotice(failureSentence(failure, 'Could not find that file'), 'error');
    }
  }
  async function relink(path: string) {
    // Must succeed first: if it rejects, onFound is not called and the caller keeps the old path.
    await desktop.media.relink(project.path, item.path, path);
    onFound?.(path);
  }
  const use = (path: string) => tell(() => relink(path));
  const bring = (files: readonly File[]) =>
    tell(async () => {
      // Only the first imported path is used. With no files chosen there is none, and nothing is
      // relinked.
      const { files: paths, note } = await importFiles(project.id, files);
      // Thrown so that tell shows it; the film then keeps the old path even if some files were
      // imported.
      if (note) throw new Error(note);
      if (paths[0] !== undefined) await relink(paths[0]);
    });

  // It may have another name now.
  const others = item.kind === 'video' && found ? found.videos.filter((path) => !found.same.includes(path)) : [];
  // Several clips may play the same file, and all of them are let go together. Elements without a
  // `src` are passed over.
  const clips = useStudio(({ elements }) => elements).filter(({ src }) => src && pathOfFile(src) === item.path);
  function letGo() {
    // onDeleteSelection is given no clips, so they have to be made the selection before it is
    // called.
    const { select, selectOnStage } = useStudio.getState();
    selectOnStage(null, null);
    select(clips.map(keyOf));
    edits.onDeleteSelection();
  }

  return (
    <>
      <DropdownMenu
        trigger={children}
        aria-label={`Find ${item.name}`}
        onOpenChange={(open) => {
          // Asked at each opening; until the answer comes, what the last opening found stays in
          // the menu.
          if (open) void tell(async () => setFound(await desktop.media.gone(project.path, item.path)));
        }}
      >
        {found && found.same.length > 0 && (
          <MenuGroup label="It may be here now">
            {found.same.map((path) => (
              <MenuItem key={path} onClick={() => void use(path)}>
                {path}
              </MenuItem>
            ))}
          </MenuGroup>
        )}
        {others.length > 0 && (
          <Submenu label="Another video of this project">
            {others.map((path) => (
              <MenuItem key={path} onClick={() => void use(path)}>
                {path}
              </MenuItem>
            ))}
          </Submenu>
        )}
        <MenuItem onClick={() => picker.current!.click()}>Choose another file…</MenuItem>
        {clips.length > 0 && <MenuItem onClick={letGo}>Take it out of the film</MenuItem>}
      </DropdownMenu>
      <input
        ref={picker}
        type="file"
        hidden
        accept={
          item.kind === 'other'
            ? undefined
            : extensionsOf(item.kind)
                .map((ending) => `.${ending}`)
                .join()
        }
        onChange={({ currentTarget }) => {
          // Copied into an array before the next line, because emptying the input empties its file
          // list too.
          void bring([...(currentTarget.files ?? [])]);
          // Otherwise choosing the same file again would fire no change event.
          currentTarget.value = '';
        }}
      />
    </>
  );
}
