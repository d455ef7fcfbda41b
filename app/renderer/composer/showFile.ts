import type { Folder } from '@vantora/studio-contracts/units.ts';
import { neighbour } from './neighbours.ts';
import { openClip } from '../studio/tabs/stageTabs.ts';
import { showShelfItem } from '../media/ShelfItemPreview.tsx';
import { labelOf, typeOf, type ChatFile } from '../media/fileTypes.ts';

/** What can be seen or heard is shown; of all else the person is shown where it lies. */
export async function showFile(project: Folder, file: ChatFile, set: readonly ChatFile[] = [file]): Promise<void> {
  const { path } = file;
  const kind = typeOf(path);
  if (kind === 'video') return openClip(project, { path, label: labelOf(file) });
  if (kind !== 'image' && kind !== 'audio') return desktop.media.reveal(project, path);
  const viewer = neighbour('viewer');
  const alike = set.filter((one) => typeOf(one.path) === kind);
  if (viewer) viewer.open(project, alike, Math.max(0, alike.indexOf(file)));
  else showShelfItem({ kind, path, name: labelOf(file) });
}
