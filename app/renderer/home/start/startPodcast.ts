import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { failureSentence } from '../../frame/reports.ts';
import { systemWords } from '../../frame/platform.ts';
import { isInBrowser } from '../../account/signInFor.ts';
import { startInNewProject } from '../../podcast/act/startInNewProject.ts';
import { useStart } from './startStore.ts';

/** Makes a project of the folder of a recording session, where its cameras are lined up at once. What is written on Home stays there. */
export async function startPodcast(session: File): Promise<void> {
  if (useStart.getState().starting) return;
  useStart.setState({ way: 'riff', starting: true, error: null });
  try {
    const folder = await desktop.assets.pathOf(session);
    if (!folder)
      throw new Refusal(
        isInBrowser()
          ? 'A browser tab cannot tell where a folder lies. Drop the recording session on the window of Vantora.'
          : `Drop the folder from ${systemWords.fileManager}.`,
      );
    // Where even that cannot be told, the project's own column says why.
    if ((await desktop.podcast.folderFacts(folder).catch(() => undefined)) === null)
      throw new Refusal(`There are no recordings of several cameras in “${session.name}”. Drop another folder.`);
    await startInNewProject(folder);
  } catch (failure) {
    useStart.setState({ error: failureSentence(failure) });
  } finally {
    useStart.setState({ starting: false });
  }
}
