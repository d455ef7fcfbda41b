import { HoldToConfirmButton } from '@vantora/kit/controls/HoldToConfirmButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { ContextMenu } from '@vantora/kit/popups/ContextMenu.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import { Submenu } from '@vantora/kit/popups/Submenu.tsx';
import { isRender, kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useRef, type ReactNode } from 'react';
import { focusComposer } from '../../composer/draft/inlineComposer.ts';
import { copyText } from '../../frame/copyText.ts';
import { chatHost } from '../../frame/hosts/hosts.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { systemWords } from '../../frame/platform.ts';
import { failureSentence } from '../../frame/reports.ts';
import { fileName } from '../../media/fileWords.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { useFileAddress } from '../../studio/frameToken.ts';
import { putIntoChat } from './putIntoChat.ts';

interface MediaMenuProps {
  path: ProjectPath;
  /** A folder has no place in the film or the chat; it may offer a new one inside it. */
  folder?: { onNewFolder?: () => void };
  onRename?: (() => void) | undefined;
  /** Where it can be moved to; '' is the project's own folder. */
  moving?: { folders: () => readonly ProjectPath[]; onMove: (folder: ProjectPath) => void } | undefined;
  /** Given: it can be removed, unless this says why not. */
  removal?: { blocked: string | null; onRemove: () => Promise<boolean> };
  /** Shows it large; without this it shows large alone. */
  onShow?: (() => void) | undefined;
  /** Given where it is shown large already: called before what is chosen shows something else. */
  onLeave?: (() => void) | undefined;
  /** The tile, which answers the secondary click and has the button in its corner. */
  children: ReactNode;
}

const tell = (failure: unknown) => noticeChannel('media').showNotice(failureSentence(failure), 'error');

/** The same entries for every menu of a file or folder, whatever opens it. */
export function useMediaMenu(about: Omit<MediaMenuProps, 'children'>) {
  const name = about.folder ? about.path : fileName(about.path);
  const chosen = useRef<() => void>(undefined);
  return {
    'aria-label': `Actions for ${name}`,
    // A menu that closes gives the focus back; what wants it for itself begins after that.
    onOpenChangeComplete(open: boolean) {
      if (!open && chosen.current) requestAnimationFrame(chosen.current);
      chosen.current = undefined;
    },
    children: <Entries {...about} name={name} afterwards={(act) => (chosen.current = act)} />,
  };
}

/** What can be done with a file or folder of the project. */
export function MediaMenu({ children, ...about }: MediaMenuProps) {
  const menu = useMediaMenu(about);
  const name = about.folder ? about.path : fileName(about.path);
  return (
    <div className="group/media relative">
      <ContextMenu {...menu} trigger={<div>{children}</div>} />
      <DropdownMenu
        {...menu}
        align="end"
        trigger={
          <button
            type="button"
            aria-label={`More for ${name}`}
            className="media-strip-more absolute top-1 right-1 grid size-5 place-items-center rounded-clip bg-scrim-film text-film opacity-0 transition-opacity group-hover/media:opacity-100 focus-visible:opacity-100 data-popup-open:opacity-100"
          >
            <Icon name="more" size={14} />
          </button>
        }
      />
    </div>
  );
}

type EntriesProps = Omit<MediaMenuProps, 'children'> & { name: string; afterwards: (act: () => void) => void };

function Entries({ afterwards, folder, moving, name, onLeave, onRename, onShow, path, removal }: EntriesProps) {
  const { edits, id, path: project } = useFilm();
  const address = useFileAddress(id)(path);
  const kind = kindOf(path);
  const isClip = !folder && (kind === 'video' || kind === 'audio' || kind === 'image');
  const onNewFolder = folder?.onNewFolder;
  const places = moving?.folders() ?? [];
  // A browser tab shows no folders and starts no programs.
  const hasWindow = 'reveal' in desktop.media;

  const actions = (group: 'create' | 'edit') =>
    !folder &&
    'MediaActions' in chatHost && (
      <div className="contents" onClick={onLeave}>
        <chatHost.MediaActions path={path} group={group} />
      </div>
    );
  const show = onShow ?? (() => chatHost.viewer.open(project, [{ path }], 0));

  function useInChat() {
    onLeave?.();
    putIntoChat(project, [{ path, name, kind }]);
    afterwards(focusComposer);
  }

  return (
    <>
      {!folder && !onLeave && 'viewer' in chatHost && <MenuItem onClick={() => afterwards(show)}>Show large</MenuItem>}
      {onNewFolder && <MenuItem onClick={() => afterwards(onNewFolder)}>New folder</MenuItem>}
      {actions('create')}
      {!folder && <MenuItem onClick={useInChat}>Use in chat</MenuItem>}
      {isClip && (
        <MenuItem
          blocked={edits.timelineBlockReason()}
          onClick={() => {
            onLeave?.();
            void edits.onMediaDrop([{ source: 'project', path, kind, name }]);
          }}
        >
          Add at the playhead
        </MenuItem>
      )}
      {hasWindow && isRender(path) && (
        <MenuItem onClick={() => void desktop.media.open(project, path).catch(tell)}>Open</MenuItem>
      )}
      {actions('edit')}
      {onRename && (
        <MenuItem className="media-rename" onClick={() => afterwards(onRename)}>
          Rename
        </MenuItem>
      )}
      {moving && places.length > 0 && (
        <Submenu label="Move to">
          {places.map((place) => (
            <MenuItem key={place} onClick={() => moving.onMove(place)}>
              {place || 'All media'}
            </MenuItem>
          ))}
        </Submenu>
      )}
      {hasWindow && (
        <MenuItem onClick={() => void desktop.media.reveal(project, path).catch(tell)}>{systemWords.show}</MenuItem>
      )}
      <MenuItem onClick={() => void copyText(`${project}/${path}`)}>Copy path</MenuItem>
      {!folder && !hasWindow && address && (
        <MenuItem onClick={() => Object.assign(document.createElement('a'), { href: address, download: name }).click()}>
          Save a copy
        </MenuItem>
      )}
      {removal && (
        <>
          <MenuSeparator />
          <MenuItem
            tone="danger"
            className="media-remove"
            blocked={removal.blocked}
            closeOnClick={false}
            // The row has the menu's focus; the button in it is what is held.
            onFocus={({ currentTarget, target }) =>
              target === currentTarget && currentTarget.querySelector('button')?.focus()
            }
          >
            <HoldToConfirmButton
              tabIndex={-1}
              disabled={removal.blocked !== null}
              labels={{ idle: 'Hold to remove', holding: 'Keep holding', confirmed: 'Removed' }}
              onConfirm={removal.onRemove}
              className="-mx-2 h-full flex-1 rounded-[inherit] px-2 text-left outline-none"
            />
          </MenuItem>
        </>
      )}
    </>
  );
}
