import type { Folder } from '@vantora/studio-contracts/units.ts';
import { flagOn } from '../frame/flags.ts';
import { currentProject, onProjectSwitch } from '../frame/project/projectSession.ts';
import { hearStatus, podcastOf, readStatus } from './podcastStore.ts';

/** The film is on the screen first, where no column is to be expected. Milliseconds. */
const FILM_FIRST = 500;

/** Keeps what this page knows of the open project's recording true. */
export function followPodcast(): () => void {
  let waiting: ReturnType<typeof setTimeout> | undefined;
  const read = (project: Folder) =>
    void readStatus(project).catch((failure: unknown) => console.warn('[podcast] not read:', failure));
  const look = () => {
    clearTimeout(waiting);
    const project = currentProject()?.path;
    if (project && (flagOn('desktop-podcast') || flagOn('desktop-edit-footage')))
      waiting = setTimeout(read, podcastOf(project).known ? 0 : FILM_FIRST, project);
  };
  const stops = [
    desktop.podcast.onChanged(({ projectPath, status }) => hearStatus(projectPath, status)),
    onProjectSwitch(look),
  ];
  look();
  return () => {
    clearTimeout(waiting);
    for (const stop of stops) stop();
  };
}
