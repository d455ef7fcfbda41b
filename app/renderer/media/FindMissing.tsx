import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuGroup } from '@vantora/kit/popups/MenuGroup.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import type { GoneMedia } from '@vantora/studio-contracts/media/importRecords.ts';
import { extensionsOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import { useRef, useState, type ReactElement } from 'react';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { failureSentence } from '../frame/reports.ts';
import { importFiles } from '../studio/saves/importFiles.ts';

interface FindMissingProps {
  item: Pick<ListedMedia, 'kind' | 'name' | 'path'>;
  project: { id: string; path: string };
  /** Gets the place that the film names now. */
  onFound?: (path: string) => void;
  /** What opens the menu. */
  children: ReactElement;
}

/** Where a file that the film uses has gone: one press, and the film names its new place. */
export function FindMissing({ item, project, onFound, children }: FindMissingProps) {
  const [found, setFound] = useState<GoneMedia>();
  const picker = useRef<HTMLInputElement>(null);

  async function tell(work: () => Promise<unknown>) {
    try {
      await work();
    } catch (failure) {
      noticeChannel('media').showNotice(failureSentence(failure, 'Could not find that file'), 'error');
    }
  }
  async function relink(path: string) {
    await desktop.media.relink(project.path, item.path, path);
    onFound?.(path);
  }
  const use = (path: string) => tell(() => relink(path));
  const bring = (files: readonly File[]) =>
    tell(async () => {
      const { files: paths, note } = await importFiles(project.id, files);
      if (note) throw new Error(note);
      if (paths[0] !== undefined) await relink(paths[0]);
    });

  return (
    <>
      <DropdownMenu
        trigger={children}
        aria-label={`Find ${item.name}`}
        onOpenChange={(open) => {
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
        <MenuItem onClick={() => picker.current!.click()}>Choose another file…</MenuItem>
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
          void bring([...(currentTarget.files ?? [])]);
          currentTarget.value = '';
        }}
      />
    </>
  );
}
