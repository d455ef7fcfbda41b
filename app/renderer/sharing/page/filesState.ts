import type { FilesState } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { create } from 'zustand';

const useReadings = create(() => ({ asked: 0 }));

/** After the page was brought up to date its files may match the project again. */
export const readFilesAgain = (): void => useReadings.setState(({ asked }) => ({ asked: asked + 1 }));

/** Whether people who may edit get the project's files with the page. */
export function useFilesState(project: Folder, isOffered: boolean, readKey: string): FilesState {
  const { asked } = useReadings();
  const [state, setState] = useState<FilesState>({ at: 'off' });
  useEffect(() => {
    if (!isOffered) return undefined;
    let isShown = true;
    desktop.review.filesState(project).then(
      (found) => isShown && setState(found),
      () => isShown && setState({ at: 'off' }),
    );
    return () => {
      isShown = false;
    };
  }, [project, isOffered, readKey, asked]);
  return isOffered ? state : { at: 'off' };
}
