import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { checkMediaName, endingOf, renameMediaFile } from './mediaNames.ts';
import { NameBox } from '../frame/NameBox.tsx';

interface MediaRenameBoxProps {
  projectId: string;
  path: ProjectPath;
  /** Given for a folder: the files in it. */
  below?: readonly ProjectPath[];
  /** Gets the file's path, new or old. `byKey`: the keyboard was used, so the focus goes back to the file. */
  onDone: (path: ProjectPath, byKey: boolean) => void;
}

export function MediaRenameBox({ below, onDone, path, projectId }: MediaRenameBoxProps) {
  const isFolder = below !== undefined;
  const ending = isFolder ? '' : endingOf(path);

  async function rename(typed: string) {
    const checked = checkMediaName(path, typed, isFolder, below);
    if ('error' in checked || checked.path === path) return checked;
    const answer = await renameMediaFile(projectId, path, checked.path, isFolder);
    return answer.ok ? checked : { error: answer.message };
  }

  return (
    <NameBox
      label={isFolder ? 'Folder name' : 'File name'}
      name={path.slice(path.lastIndexOf('/') + 1, path.length - ending.length)}
      ending={ending}
      save={rename}
      onDone={(now, byKey) => onDone(now ?? path, byKey)}
    />
  );
}
