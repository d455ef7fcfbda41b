import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import type { ChatHost, ViewerFile } from '../frame/hosts/hosts.ts';

interface Shown {
  project: Folder;
  files: readonly ViewerFile[];
  at: number;
}

export const useViewer = create<{ shown: Shown | null }>(() => ({ shown: null }));

export const viewer: ChatHost['viewer'] = {
  open: (project, files, index) => useViewer.setState({ shown: { project, files, at: index } }),
};

export const closeViewer = (): void => useViewer.setState({ shown: null });

/** Another of the set; past its ends nothing happens. */
export function showInViewer(at: number): void {
  useViewer.setState(({ shown }) => (shown?.files[at] ? { shown: { ...shown, at } } : { shown }));
}

/** The file that was found again takes the place of the one that is gone. */
export function replaceInViewer(path: ProjectPath): void {
  useViewer.setState(({ shown }) => ({ shown: shown && { ...shown, files: shown.files.with(shown.at, { path }) } }));
}
