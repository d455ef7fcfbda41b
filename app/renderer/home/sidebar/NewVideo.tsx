/*
 * Offers the ways to begin a video: a button for an empty project and, beside it, a menu with a
 * folder to open, the films that ship with the app and a reference. Folded, only the plain start
 * is left, as an icon. Failures of a start or an import come back as a sentence and are shown as a
 * notice.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { useKeyLabel } from '../../frame/personKeys.ts';
import { useNotices } from '../../frame/notices/noticeStore.ts';
import { importFolder, startProject, useStartingProject } from '../../frame/project/newProject.ts';
import { shippedFilms } from '../shippedFilms.data.ts';
import { ReferenceEntry } from './ReferenceEntry.tsx';

export function NewVideo({ folded }: { folded: boolean }) {
  const keyLabel = useKeyLabel();
  const { showNotice } = useNotices('sessions');
  // Shared through the store: a project begun from a folder's menu makes this button busy too.
  const busy = useStartingProject((starting) => starting.busy);
  const tellError = (sentence: string) => showNotice(sentence, 'error');
  const begin = () => void startProject(tellError);

  // Comes after the hooks, so folding and unfolding does not change their number.
  if (folded) {
    return (
      <IconButton label="New video" side="right" size="row" busy={busy} onClick={begin}>
        <Icon name="plus" />
      </IconButton>
    );
  }
  // The menu's own trigger does not turn busy. Each shipped film goes to startProject whole, as
  // its second argument.
  return (
    <div className="mt-0.5 mb-2 flex flex-none items-center gap-0.5">
      <Button kind="line" icon={<Icon name="plus" />} busy={busy} className="h-row! grow text-read!" onClick={begin}>
        New video
      </Button>
      <DropdownMenu
        align="end"
        trigger={
          <IconButton label="More ways to begin" hint={false}>
            <Icon name="chevronDown" size={15} />
          </IconButton>
        }
      >
        {/* A browser tab has no folder picker. */}
        {'chooseFolder' in desktop.projects && (
          <MenuItem
            icon={<Icon name="folder" />}
            shortcut={keyLabel('openFolder')}
            onClick={() => void importFolder(tellError)}
          >
            Open folder…
          </MenuItem>
        )}
        {shippedFilms.map((film) => (
          <MenuItem key={film.film} icon={<Icon name="film" />} onClick={() => void startProject(tellError, film)}>
            Start with “{film.name}”
          </MenuItem>
        ))}
        <ReferenceEntry />
      </DropdownMenu>
    </div>
  );
}
