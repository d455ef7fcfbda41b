import { SendCancelled } from '../../composer/connect/connectAgent.ts';
import { createProjectAndSend } from '../../composer/newProject/createAndSend.ts';
import { openRecipeFor } from '../../composer/nudges/recipeAsk.ts';
import { hasWords } from '../../composer/references/wordsAndTools.ts';
import { failureSentence } from '../../frame/reports.ts';
import { useStart } from './startStore.ts';

/** Makes the project and hands its agent the first request. Until it is open, what was written stays on Home. */
export async function startFilm({ asWritten = false } = {}): Promise<void> {
  const { words, starting } = useStart.getState();
  if (starting || !hasWords(words)) return;
  if (!asWritten && openRecipeFor(words, null)) return;
  useStart.setState({ starting: true, error: null });
  try {
    await createProjectAndSend(words, { onOpened: () => useStart.setState({ words: '' }) });
  } catch (failure) {
    if (!(failure instanceof SendCancelled)) useStart.setState({ error: failureSentence(failure) });
  } finally {
    useStart.setState({ starting: false });
  }
}
