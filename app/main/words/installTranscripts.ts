/*
 * Starts transcription at the right moments and offers it to the rest of the app. Scans asked for
 * through `transcribeProject` wait until the first picture is shown, while imported files are
 * taken up at once. Moving a project and quitting both stop running work first.
 */
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { Host } from '../host.ts';
import { mediaOf } from '../media/mediaService.ts';
import { projectsOf } from '../projects/projectService.ts';
import { studioOf } from '../studio/studioService.ts';
import { buildTranscriptHandlers } from './transcriptHandlers.ts';
import { transcriptsOf } from './transcriptService.ts';

/** Recordings are written down as they come into a film, and when it is opened. */
export function installTranscripts(host: Host): void {
  const { handlers, joints, quit } = host;
  const transcripts = transcriptsOf(host);
  const { firstPicture } = studioOf(host);
  handlers.add(buildTranscriptHandlers(transcripts, projectsOf(host)));

  // Nobody waits for words before they see the film.
  const scan = (project: Folder) => void firstPicture.shown().then(() => transcripts.scan(project));
  joints.provide('transcribeProject', scan);
  joints.provide('transcribeFile', transcripts.forAgents.transcribeFile);
  mediaOf(host).onImported((project, { files }) => {
    const paths = files.map(({ relPath }) => relPath);
    // Words that came along with the imported files are taken before the scan, so the scan already
    // finds them.
    void transcripts.takeWords(project, paths).then(() => transcripts.scan(project));
  });
  // The work stops before the folder moves. The returned function runs afterwards with the new
  // place and scans there; without a new place it does nothing.
  joints.hear('projectMove', async (from) => {
    await transcripts.stop((project) => project === from);
    return (at) => at !== undefined && transcripts.scan(at);
  });
  quit.step('work', 'transcripts', () => transcripts.stop(() => true));
}
