import type { Extension } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import { PROJECT_DRAG, SESSION_FOLDER_DRAG } from '@vantora/studio-contracts/dragTypes.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { isInBrowser } from '../../account/signInFor.ts';
import { isMediaDrag, readMediaDragList } from '../../frame/mediaDrag.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { systemWords } from '../../frame/platform.ts';
import { recentProjects } from '../../frame/project/recentProjects.ts';
import { attachFiles, attachFromLibrary, type FileHome } from '../draft/attachFiles.ts';
import { writePillToken } from '../references/promptReference.ts';
import { insertTokens } from './insertTokens.ts';

/** Files, media of the shelf and whole projects can be dropped or pasted among the words. */
export function promptDrops(project: () => FileHome): Extension {
  return EditorView.domEventHandlers({
    paste(event, view) {
      const { files = [], types = [] } = event.clipboardData ?? {};
      // Programs for documents and tables put a picture of the copied text beside it.
      const isText = types.includes('text/html') && types.includes('text/plain');
      if (files.length === 0 || isText || view.state.readOnly) return false;
      event.preventDefault();
      insertTokens(view, attachFiles(project(), [...files]));
      return true;
    },
    drop(event, view) {
      if (!event.dataTransfer || !carriesReference(event.dataTransfer)) return false;
      // The box around the words takes it from there.
      const at = view.posAtCoords({ x: event.clientX, y: event.clientY });
      if (at !== null) view.dispatch({ selection: { anchor: at } });
      return true;
    },
  });
}

export function carriesReference(data: DataTransfer): boolean {
  return isMediaDrag(data) || [PROJECT_DRAG, SESSION_FOLDER_DRAG, 'Files'].some((type) => data.types.includes(type));
}

/** What a drop brings into a prompt. The drag's data is another panel's, or another program's, and is gone after the event. */
export async function droppedTokens(data: DataTransfer, project: FileHome): Promise<string[]> {
  if (data.types.includes(SESSION_FOLDER_DRAG)) return projectTokens(listedPaths(data.getData(SESSION_FOLDER_DRAG)));
  if (data.types.includes(PROJECT_DRAG)) return projectTokens([data.getData(PROJECT_DRAG)]);
  if (!isMediaDrag(data)) return tokensOfFiles([...data.items], project);
  return readMediaDragList(data).map((medium) =>
    medium.source === 'project'
      ? writePillToken({ t: 'file', path: medium.path, name: medium.name, kind: medium.kind })
      : attachFromLibrary(project, medium),
  );
}

async function tokensOfFiles(items: readonly DataTransferItem[], project: FileHome): Promise<string[]> {
  const dropped = items.flatMap((item) => {
    const file = item.getAsFile();
    // A file without an ending looks the same as a folder, but for this.
    return file ? [{ file, isFolder: item.webkitGetAsEntry()?.isDirectory === true }] : [];
  });
  const folders = await Promise.all(
    dropped
      .filter(({ isFolder }) => isFolder)
      .map(async ({ file }) => ({ name: file.name, path: await desktop.assets.pathOf(file) })),
  );
  if (folders.some(({ path }) => !path)) {
    const why = isInBrowser()
      ? 'A browser tab cannot tell where a folder lies. Open the folder, and drop what is in it.'
      : `Drop the folder from ${systemWords.fileManager}.`;
    noticeChannel('agent').showNotice(why, 'error');
    return [];
  }
  const files = dropped.filter(({ isFolder }) => !isFolder).map(({ file }) => file);
  return [...folders.map(folderToken), ...attachFiles(project, files)];
}

function folderToken({ name, path }: { name: string; path: Folder }): string {
  const isProject = recentProjects().some((own) => own.path === path);
  return isProject ? projectTokens([path])[0]! : writePillToken({ t: 'folder', path, name });
}

const projectTokens = (paths: readonly unknown[]) =>
  recentProjects()
    .filter(({ path }) => paths.includes(path))
    .map(({ name, path }) => writePillToken({ t: 'project', path, name }));

function listedPaths(text: string): unknown[] {
  try {
    const list: unknown = JSON.parse(text);
    return Array.isArray(list) ? list : [];
  } catch {
    return [];
  }
}
