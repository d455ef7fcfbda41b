import type { Extension } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import { PROJECT_DRAG, SESSION_FOLDER_DRAG } from '@vantora/studio-contracts/dragTypes.ts';
import { isMediaDrag, readMediaDragList } from '../../frame/mediaDrag.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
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

/** What a drop brings into a prompt. The drag's data is another panel's, or another program's. */
export function droppedTokens(data: DataTransfer, project: FileHome): string[] {
  if (data.types.includes(SESSION_FOLDER_DRAG)) return projectTokens(listedPaths(data.getData(SESSION_FOLDER_DRAG)));
  if (data.types.includes(PROJECT_DRAG)) return projectTokens([data.getData(PROJECT_DRAG)]);
  if (!isMediaDrag(data)) {
    // A file without an ending looks the same as a folder, but for this.
    if ([...data.items].some((item) => item.webkitGetAsEntry()?.isDirectory)) {
      noticeChannel('agent').showNotice(noFolder, 'error');
      return [];
    }
    return attachFiles(project, [...data.files]);
  }
  return readMediaDragList(data).map((medium) =>
    medium.source === 'project'
      ? writePillToken({ t: 'file', path: medium.path, name: medium.name, kind: medium.kind })
      : attachFromLibrary(project, medium),
  );
}

const noFolder = 'A message takes files, not folders. Open the folder, and drop what is in it.';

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
