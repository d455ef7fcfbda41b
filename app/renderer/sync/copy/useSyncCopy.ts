/*
 * Runs the making of a copy through the stages form, working and made, and opens the result on
 * request. Since the work can outlast the component, `isHere` decides where its outcome goes: into
 * the state while the form is mounted, into a notice afterwards.
 */
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef, useState } from 'react';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { setProject } from '../../frame/project/projectSession.ts';
import { refreshProjects } from '../../frame/project/recentProjects.ts';
import { failureSentence } from '../../frame/reports.ts';

type Stage = { at: 'form' | 'working' } | { at: 'made'; path: Folder };

interface CopyOptions {
  version: 'mine' | 'latest';
  name: string;
}

const notices = noticeChannel('sync');
const open = async (path: Folder) => setProject(await desktop.projects.open(path));
/** A project bears the name of its folder. */
export const nameOf = (path: Folder): string => path.split(/[\\/]/).findLast(Boolean) ?? path;

/** Makes a copy of a project that does not sync. It is finished, and told of, also when its form has gone. */
export function useSyncCopy(project: Folder) {
  const [stage, setStage] = useState<Stage>({ at: 'form' });
  const [failure, setFailure] = useState<string | null>(null);
  const isHere = useRef(true);
  useEffect(() => {
    // Set again on each mount, because React's Strict Mode runs the cleanup once and then the
    // effect anew; the ref would otherwise stay false.
    isHere.current = true;
    return () => void (isHere.current = false);
  }, []);

  const tell = (problem: unknown) => {
    if (isHere.current) setFailure(failureSentence(problem));
    else notices.showNotice(failureSentence(problem), 'error');
  };
  const openMade = (path: Folder) => open(path).catch(tell);

  async function copy(options: CopyOptions) {
    // A second submit during the work would ask for another copy.
    if (stage.at === 'working') return;
    setStage({ at: 'working' });
    setFailure(null);
    try {
      const { projectPath: path } = await desktop.sync.duplicate(project, options);
      // Not awaited: the result need not wait for the list of projects.
      void refreshProjects();
      if (isHere.current) setStage({ at: 'made', path });
      else
        notices.showNotice(`“${nameOf(path)}” is ready. It doesn’t sync.`, 'info', {
          label: 'Open',
          // `openMade` has caught its failure by then, so the notice is dismissed either way.
          run: (dismiss) => openMade(path).then(dismiss),
        });
    } catch (problem) {
      tell(problem);
      // Back to the form, where the name is still filled in for another try.
      setStage({ at: 'form' });
    }
  }

  return { stage, failure, copy, openMade };
}
