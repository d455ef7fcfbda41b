/*
 * Shows the button that opens and closes the episode's column, once a recording is known or a
 * start has failed, and writes the person's choice to the podcast store.
 */
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { track } from '../frame/reports.ts';
import { ColumnButton } from '../studio/layout/ColumnButton.tsx';
import { changePodcast, usePodcast } from './podcastStore.ts';

/** Only where the project has a recording session. */
export function EpisodeButton({ headless, project }: { project: RecentProject; headless: boolean }) {
  const isThere = usePodcast(project.path, ({ known, startProblem }) => known || startProblem !== null);
  if (!isThere) return null;
  return (
    <ColumnButton
      column="episode"
      icon="microphone"
      opens="the episode’s column"
      onToggle={(isOpen) => {
        // `isOpen` is the state before the press: true means the column is being closed, so only
        // false is tracked as an opening.
        if (!isOpen) track('podcast_ui:open_card');
        changePodcast(project.path, { closed: isOpen });
      }}
    >
      {!headless && 'Episode'}
    </ColumnButton>
  );
}
