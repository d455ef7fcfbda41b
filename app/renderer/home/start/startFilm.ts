import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { setProject } from '../../frame/project/projectSession.ts';
import { refreshProjects } from '../../frame/project/recentProjects.ts';
import { failureSentence } from '../../frame/reports.ts';
import { useStart } from './startStore.ts';

/** Makes the project, opens it and hands the agent its first request. Until then what was written stays on Home. */
export async function startFilm(): Promise<void> {
  const { words, files, starting } = useStart.getState();
  if (starting || !words.trim()) return;
  useStart.setState({ starting: true, error: null });
  try {
    const { rows } = await desktop.agent.engines();
    const engine = rows.find(({ selected }) => selected) ?? rows.find(({ state }) => state === 'ready');
    if (!engine) throw new Error('No agent is set up on this computer yet. Install one, then try again.');
    const { path } = await desktop.projects.create(filmName(words), { media: files });
    const project = await desktop.projects.open(path);
    useStart.setState({ words: '', files: [] });
    setProject(project, 'send');
    void refreshProjects();
    await desktop.agent.run(path, words.trim(), engine.id, null, { ask: words.trim() }).catch((failure: unknown) => {
      // The film is open by now: its words must not be lost with the failure.
      useStart.setState({ words, files });
      noticeChannel('agent').showNotice(failureSentence(failure), 'error');
    });
  } catch (failure) {
    useStart.setState({ error: failureSentence(failure) });
  } finally {
    useStart.setState({ starting: false });
  }
}

/** The first words, until the project gets a better name. */
function filmName(words: string): string {
  const name = words
    .trim()
    .split(/\s+/)
    .slice(0, 5)
    .join(' ')
    .replace(/[\\/:*?"<>|.,;]+$|[\\/:*?"<>|]/g, '');
  return name ? name.charAt(0).toUpperCase() + name.slice(1) : 'Untitled';
}
