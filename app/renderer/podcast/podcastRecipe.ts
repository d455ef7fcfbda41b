import { isInBrowser } from '../account/signInFor.ts';
import { askInChat } from '../composer/projectChat.ts';
import { flagOn } from '../frame/flags.ts';
import type { ChatHost } from '../frame/hosts/hosts.ts';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { failureSentence } from '../frame/reports.ts';
import { useSideColumn } from '../studio/layout/sideColumn.ts';
import { startInNewProject } from './act/startInNewProject.ts';
import { startPodcast } from './act/startPodcast.ts';
import { podcastOf } from './podcastStore.ts';

/** Somebody wants their own recording cut, and no film about a podcast. */
const asksForEpisode = /\b(?:edit|cut)\b.{0,24}\b(?:my|our)\b.{0,16}\bpodcast\b/i;

/** Words that ask for an episode lead to the folder of its recordings, which no agent needs to read. */
export const podcastRecipe: ChatHost['recipes'] = {
  fromRequest: (words) => (asksForEpisode.test(words) ? 'podcast' : null),
  isAvailable: (recipe, project) =>
    recipe === 'podcast' &&
    flagOn('desktop-podcast') &&
    !isInBrowser() &&
    (project === null || (podcastOf(project).status?.state ?? 'none') === 'none'),
  stateOf: () => undefined,
  open: (project, { draft }) =>
    void begin(project).then(
      (isBegun) => isBegun || project === null || askInChat(project, draft),
      (failure: unknown) => noticeChannel('agent').showNotice(failureSentence(failure), 'error'),
    ),
};

/** Answers whether the person has chosen a folder. */
async function begin(project: string | null): Promise<boolean> {
  const folder = await desktop.projects.chooseFolder({ session: true });
  if (folder === null) return false;
  if (project === null) await startInNewProject(folder);
  else {
    useSideColumn.setState({ open: 'episode' });
    // What goes wrong stands in the column.
    void startPodcast(project, folder).catch(() => undefined);
  }
  return true;
}
