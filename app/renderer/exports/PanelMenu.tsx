/*
 * Gathers the actions on the exports as a whole: open or show the latest film that is there, and
 * clear the list. It works from the lists it is given and keeps no state.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { hasFileManager, openVideo, showVideo } from './exportFiles.ts';
import { dismissExport, type ProjectExports } from './projectExports.ts';
import { systemWords } from '../frame/platform.ts';

/** What can be done with all that the panel lists. */
export function PanelMenu({ project, exports }: { project: RecentProject; exports: ProjectExports }) {
  const { failed, finished } = exports;
  // Takes the first film that can be reached, which need not be the first in the list: if that one
  // is gone, the next is used.
  const last = finished?.find(({ gone, silent }) => !gone && !silent);
  // Failed exports go by job id and finished ones by their own id, and both kinds are accepted by
  // `dismissExport`. Exports still in line are not included, so clearing does not touch them. Two
  // failed and three finished make five dismissals, sent without waiting for one another.
  const ended = [...failed.map(({ jobId }) => jobId), ...(finished ?? []).map(({ id }) => id)];
  // Null leaves the items usable; a text blocks them and is the reason given.
  const none = last ? null : 'No film has been exported yet';
  return (
    <DropdownMenu
      aria-label="Exports"
      align="end"
      trigger={
        <IconButton label="More" hint={false}>
          <Icon name="more" />
        </IconButton>
      }
    >
      {hasFileManager() && (
        <>
          <MenuItem
            icon={<Icon name="play" size={15} />}
            blocked={none}
            onClick={() => last && openVideo(project, last)}
          >
            Open last export
          </MenuItem>
          <MenuItem
            icon={<Icon name="folder" size={15} />}
            blocked={none}
            onClick={() => last && showVideo(project, last)}
          >
            {systemWords.show}
          </MenuItem>
        </>
      )}
      <MenuItem
        icon={<Icon name="close" size={15} />}
        blocked={ended.length ? null : 'The list is empty'}
        onClick={() => ended.forEach((id) => void dismissExport(project.path, id))}
      >
        Clear the list
      </MenuItem>
    </DropdownMenu>
  );
}
