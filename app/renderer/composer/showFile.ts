import type { Folder } from '@vantora/studio-contracts/units.ts';
import { neighbour } from './neighbours.ts';
import { openClip } from '../studio/tabs/stageTabs.ts';
import { canView, labelOf, typeOf, type ChatFile } from '../media/fileTypes.ts';

/** What can be seen, heard or read is shown; of all else the person is shown where it lies. */
export async function showFile(project: Folder, file: ChatFile, set: readonly ChatFile[] = [file]): Promise<void> {
  const { path } = file;
  if (typeOf(path) === 'video') return openClip(project, { path, label: labelOf(file) });
  const viewer = neighbour('viewer');
  if (!viewer || !canView(path)) return desktop.media.reveal(project, path);
  const others = set.filter((one) => canView(one.path));
  viewer.open(project, others, Math.max(0, others.indexOf(file)));
}
