import { noticeChannel } from '../notices/noticeStore.ts';
import { openRecent } from '../project/openRecent.ts';
import { currentProject, onProjectSwitch, setProject } from '../project/projectSession.ts';
import { recentProjects } from '../project/recentProjects.ts';
import { useView, type NavigationTarget } from './viewStore.ts';

const nav = noticeChannel('nav');
let latest = 0;
// A project that is made, or opened in another way, is a later choice too.
onProjectSwitch(({ reason }) => reason !== 'rename' && latest++);

/** Shows the target; answers whether it is there. A slow opening never takes the page away from a later choice. */
export async function navigateTo(
  target: NavigationTarget,
  onError = (sentence: string) => nav.showNotice(sentence, 'error'),
): Promise<boolean> {
  let own = ++latest;
  if (target.kind === 'settings') {
    useView.setState({ settings: target });
    return true;
  }
  useView.setState({ settings: null });
  if (target.kind !== 'project') {
    setProject(null);
    useView.setState({ home: target });
    return true;
  }
  if (currentProject()?.path === target.path) return true;
  const recent = recentProjects().find(({ path }) => path === target.path);
  return openRecent(recent ?? target, {
    onError,
    onFound: () => (own = ++latest),
    onOpened: (project) => {
      if (own === latest) setProject(project);
    },
  });
}
