import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import type { PodcastClip } from '@vantora/studio-contracts/podcast/episode.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { makeClipVersions } from './clipStore.ts';

export function ClipMenu({ clip, project }: { project: Folder; clip: PodcastClip }) {
  return (
    <DropdownMenu
      aria-label={`More about ${clip.title}`}
      align="end"
      trigger={
        <IconButton size="tool" label={`More about ${clip.title}`}>
          <Icon name="more" size={15} />
        </IconButton>
      }
    >
      <MenuItem icon={<Icon name="branch" />} onClick={() => void makeClipVersions(project, [clip.id])}>
        Make a version of its own
      </MenuItem>
    </DropdownMenu>
  );
}
