import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { track } from '../frame/reports.ts';
import { useColumnButton } from '../studio/layout/sideColumn.ts';
import { changePodcast, usePodcast } from './podcastStore.ts';

/** Only where the project has a recording session. */
export function EpisodeButton({ headless, project }: { project: RecentProject; headless: boolean }) {
  const { blocked, isOpen, toggle } = useColumnButton('episode');
  const isThere = usePodcast(project.path, ({ known, startProblem }) => known || startProblem !== null);
  if (!isThere) return null;
  return (
    <Button
      kind="plain"
      data-folds="episode"
      aria-expanded={isOpen}
      aria-pressed={isOpen}
      aria-label={isOpen ? 'Close the episode’s column' : 'Open the episode’s column'}
      icon={<Icon name="microphone" size={15} />}
      blocked={blocked}
      onClick={() => {
        if (!isOpen) track('podcast_ui:open_card');
        changePodcast(project.path, { closed: isOpen });
        toggle();
      }}
    >
      {!headless && 'Episode'}
    </Button>
  );
}
