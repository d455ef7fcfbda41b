import { SendCancelled } from '../../composer/connect/connectAgent.ts';
import { createAndSend } from '../../composer/newProject/createAndSend.ts';
import { failureSentence } from '../../frame/reports.ts';
import { useStart } from './startStore.ts';

/** Makes the project and hands its agent the first request. Until it is open, what was written stays on Home. */
export async function startFilm(): Promise<void> {
  const { words, starting } = useStart.getState();
  if (starting || !words.trim()) return;
  useStart.setState({ starting: true, error: null });
  try {
    await createAndSend(words, () => useStart.setState({ words: '' }));
  } catch (failure) {
    if (!(failure instanceof SendCancelled)) useStart.setState({ error: failureSentence(failure) });
  } finally {
    useStart.setState({ starting: false });
  }
}
