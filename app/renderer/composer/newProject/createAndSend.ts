import { plainWords, referencesIn, replaceTokens } from '../references/promptReference.ts';
import { setProject } from '../../frame/project/projectSession.ts';
import { refreshProjects } from '../../frame/project/recentProjects.ts';
import { agentForSend } from '../connect/connectAgent.ts';
import { attachFiles } from '../draft/attachFiles.ts';
import { draftOf } from '../draft/draftStore.ts';
import { heldFile } from '../draft/fileCopies.ts';
import { sendDraft } from '../send/sendDraft.ts';
import { projectNameFromWords, siteNameFromText } from './projectName.ts';

/**
 * Makes a project for a request, opens it and sends the request there. Fails before anything is made; from then on the
 * words are the new project's, which gets them back if they cannot be sent. `onOpened`: they are safe there.
 */
export async function createAndSend(words: string, onOpened: () => void): Promise<void> {
  await agentForSend(null);
  const { path } = await desktop.projects.create(nameOf(words));
  const project = await desktop.projects.open(path);
  const own = replaceTokens(words, (reference) => {
    const file = reference.t === 'file' && reference.copy && heldFile(reference.copy);
    return file ? attachFiles(project, [file])[0] : undefined;
  });
  draftOf(path).setState({ words: own });
  onOpened();
  setProject(project, 'send');
  void refreshProjects();
  await sendDraft(path);
}

function nameOf(words: string): string {
  const own = replaceTokens(words, () => ' ');
  const site = /^\s*\S+\s*$/.test(own) ? siteNameFromText(own) : undefined;
  if (site) return site;
  if (own.trim()) return projectNameFromWords(plainWords(own));
  const [first] = referencesIn(words);
  return first && 'name' in first && first.name ? projectNameFromWords(first.name.replace(/\.\w+$/, '')) : 'Untitled';
}
