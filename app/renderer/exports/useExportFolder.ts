import type { ExportFolders } from '@vantora/studio-contracts/exports/exportRecords.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { failureSentence, noteError } from '../frame/reports.ts';
import { noticeChannel } from '../frame/notices/noticeStore.ts';

/** Where films are saved. Drives come and go while the person is elsewhere, so it is asked again on each return, and after each export. */
export function useExportFolder(project?: Folder) {
  const [folders, setFolders] = useState<ExportFolders>();

  useEffect(() => {
    const read = () =>
      desktop.render.exportFolder(project).then(setFolders, (failure: unknown) => noteError(failure, 'exportFolder'));
    void read();
    window.addEventListener('focus', read);
    const deaf = desktop.renders.onEnded(() => void read());
    return () => {
      window.removeEventListener('focus', read);
      deaf();
    };
  }, [project]);

  async function take(asked: Promise<ExportFolders | null>): Promise<boolean> {
    try {
      const answer = await asked;
      if (answer) setFolders(answer);
      return answer !== null;
    } catch (failure) {
      noticeChannel('share').showNotice(failureSentence(failure), 'error');
      return false;
    }
  }

  /** Only a window can show the system's dialog. */
  const canChoose = 'chooseExportFolder' in desktop.render;
  const choose = () => (canChoose ? take(desktop.render.chooseExportFolder()) : Promise.resolve(false));

  return {
    folders,
    canChoose,
    choose,
    use: (folder: Folder) => take(desktop.render.useExportFolder(folder)),
    /** A folder that is gone is chosen anew before a film is made for it. */
    ready: async () => !folders?.current.missing || !canChoose || choose(),
  };
}

export type ExportFolderModel = ReturnType<typeof useExportFolder>;
