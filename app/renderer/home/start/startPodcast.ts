import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { SendCancelled } from '../../composer/connect/connectAgent.ts';
import { copyToken } from '../../composer/draft/fileCopies.ts';
import { createProjectAndSend } from '../../composer/newProject/createAndSend.ts';
import { abilityById } from '../../composer/tools/abilities.data.ts';
import { abilityToken } from '../../composer/tools/composerTools.ts';
import { failureSentence } from '../../frame/reports.ts';
import { mediaBelow } from '../../media/mediaBelow.ts';
import { isRecording } from '../recording/recordingStart.ts';
import { useStart } from './startStore.ts';

/** Makes a project of the recordings of one session, and asks for its episode. What is written on Home stays there. */
export async function startPodcast(session: FileSystemDirectoryEntry): Promise<void> {
  if (useStart.getState().starting) return;
  useStart.setState({ way: 'riff', starting: true, error: null });
  try {
    const { files } = await mediaBelow(session);
    const recordings = files.filter(({ name }) => isRecording(name));
    if (recordings.length === 0)
      throw new Refusal(`There are no recordings in “${session.name}”. Drop another folder.`);
    const tool = abilityToken(abilityById('podcast')!);
    const words = [tool, 'Cut this session as an episode.', ...recordings.map((file) => copyToken(file))].join(' ');
    await createProjectAndSend(words, { name: session.name || 'Podcast', fromRecordings: true, onOpened() {} });
  } catch (failure) {
    if (!(failure instanceof SendCancelled)) useStart.setState({ error: failureSentence(failure) });
  } finally {
    useStart.setState({ starting: false });
  }
}
