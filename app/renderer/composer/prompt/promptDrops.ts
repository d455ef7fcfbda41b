/*
 * Turns pasted and dropped things into pill tokens. Pasted files are put in right here, while a
 * drop on the words only moves the caret, and droppedTokens makes the tokens for whoever handles
 * the drop. It goes by the types of the drag: a session's folder first, then a project, then
 * media, and files last. On each way `takes` can narrow the list before tokens are made.
 */
import type { Extension } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import { PROJECT_DRAG, SESSION_FOLDER_DRAG } from '@vantora/studio-contracts/dragTypes.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { isInBrowser } from '../../account/signInFor.ts';
import { isMediaDrag, readMediaDragList } from '../../frame/mediaDrag.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { systemWords } from '../../frame/platform.ts';
import { recentProjects } from '../../frame/project/recentProjects.ts';
import { entriesOf } from '../../media/mediaBelow.ts';
import { attachFiles, attachFromLibrary, type FileHome } from '../draft/attachFiles.ts';
import { writePillToken } from '../references/promptReference.ts';
import { insertTokens } from './insertTokens.ts';
import type { PromptPlace, TakesFiles } from './promptPlace.ts';

/** Files, media of the shelf and whole projects can be dropped or pasted among the words. */
export function promptDrops(place: () => PromptPlace): Extension {
  return EditorView.domEventHandlers({
    paste(event, view) {
      const { files = [], types = [] } = event.clipboardData ?? {};
      // Programs for documents and tables put a picture of the copied text beside it.
      const isText = types.includes('text/html') && types.includes('text/plain');
      // False leaves the paste to the editor, which then puts in the text.
      if (files.length === 0 || isText || view.state.readOnly) return false;
      event.preventDefault();
      // The place is asked for at each paste, so a change of project needs no new extension.
      const { project, takes = all } = place();
      insertTokens(view, attachFiles(project, takes([...files])));
      return true;
    },
    drop(event, view) {
      if (!event.dataTransfer || !carriesReference(event.dataTransfer)) return false;
      // The box around the words takes it from there.
      const at = view.posAtCoords({ x: event.clientX, y: event.clientY });
      // Beside the text there is no position, and the caret stays where it was.
      if (at !== null) view.dispatch({ selection: { anchor: at } });
      // True stops the editor's own drop, which would put in the contents of the files as text.
      return true;
    },
  });
}

export function carriesReference(data: DataTransfer): boolean {
  return isMediaDrag(data) || [PROJECT_DRAG, SESSION_FOLDER_DRAG, 'Files'].some((type) => data.types.includes(type));
}

/** What a drop brings into a prompt. The drag's data is another panel's, or another program's, and is gone after the event. */
export async function droppedTokens(data: DataTransfer, project: FileHome, takes: TakesFiles = all): Promise<string[]> {
  if (data.types.includes(SESSION_FOLDER_DRAG))
    return projectTokens(listedPaths(data.getData(SESSION_FOLDER_DRAG)), takes);
  if (data.types.includes(PROJECT_DRAG)) return projectTokens([data.getData(PROJECT_DRAG)], takes);
  if (!isMediaDrag(data)) return tokensOfFiles([...data.items], project, takes);
  // A medium of the project is already there and only needs its token; one from the library has to
  // be attached first.
  return takes(readMediaDragList(data)).map((medium) =>
    medium.source === 'project'
      ? writePillToken({ t: 'file', path: medium.path, name: medium.name, kind: medium.kind })
      : attachFromLibrary(project, medium),
  );
}

const all: TakesFiles = (files) => [...files];

async function tokensOfFiles(
  items: readonly DataTransferItem[],
  project: FileHome,
  takes: TakesFiles,
): Promise<string[]> {
  const dropped = takes(
    items.flatMap((item) => {
      // File and entry are both read before the first await, because the items are empty once the
      // event is over.
      const file = item.getAsFile();
      // A file without an ending looks the same as a folder, but for this.
      const entry = item.webkitGetAsEntry();
      const folder = entry?.isDirectory ? (entry as FileSystemDirectoryEntry) : undefined;
      // An item that is no file, such as dragged text, gives null and is left out. The kind lets
      // `takes` tell folders from files.
      return file ? [{ name: file.name, ...(folder && { kind: 'folder' }), file, folder }] : [];
    }),
  );
  const folders = await Promise.all(
    dropped.flatMap(({ file, folder }) => {
      if (!folder) return [];
      const facts = Promise.all([desktop.assets.pathOf(file), countEntries(folder)]);
      return [facts.then(([path, entries]) => ({ name: file.name, path, entries }))];
    }),
  );
  // One folder without a path refuses the whole drop. This comes before attachFiles, so nothing of
  // a refused drop is attached.
  if (folders.some(({ path }) => !path)) {
    const why = isInBrowser()
      ? 'A browser tab cannot tell where a folder lies. Open the folder, and drop what is in it.'
      : `Drop the folder from ${systemWords.fileManager}.`;
    noticeChannel('agent').showNotice(why, 'error');
    return [];
  }
  const files = dropped.filter(({ folder }) => !folder).map(({ file }) => file);
  // Folders come first, whatever the order of the drop: "a.mp4" and "Notes/" give Notes, then
  // a.mp4.
  return [...folders.map(folderToken), ...attachFiles(project, files)];
}

const longestCountMs = 1000;

/** As a file manager counts them. Nothing where the folder cannot be read, or not soon: nobody waits for a number. */
function countEntries(folder: FileSystemDirectoryEntry): Promise<number | undefined> {
  return new Promise((resolve) => {
    // The first call of resolve settles the promise and later ones do nothing, so a slow folder
    // gives undefined after a second.
    setTimeout(resolve, longestCountMs, undefined);
    entriesOf(folder).then(
      (entries) => resolve(entries.filter(({ name }) => !name.startsWith('.')).length),
      () => resolve(undefined),
    );
  });
}

function folderToken({ entries, name, path }: { name: string; path: Folder; entries: number | undefined }): string {
  // A folder that is a known project becomes that project. The path was just found in the same
  // list, and `all` takes nothing out, so there is a first token. Otherwise a count of 0 is still
  // written; only an unknown one is left out.
  const isProject = recentProjects().some((own) => own.path === path);
  return isProject
    ? projectTokens([path], all)[0]!
    : writePillToken({ t: 'folder', path, name, ...(entries !== undefined && { entries }) });
}

/**
 * The tokens follow the order of the recent projects, not of the paths. A path that is not among
 * them gives nothing, and one listed twice gives one token.
 */
const projectTokens = (paths: readonly unknown[], takes: TakesFiles) =>
  takes(
    recentProjects()
      .filter(({ path }) => paths.includes(path))
      .map(({ name, path }) => ({ kind: 'project', name, path })),
  ).map(({ name, path }) => writePillToken({ t: 'project', path, name }));

/**
 * Broken JSON, or JSON that is no list, counts as an empty list, so such a drop brings nothing.
 */
function listedPaths(text: string): unknown[] {
  try {
    const list: unknown = JSON.parse(text);
    return Array.isArray(list) ? list : [];
  } catch {
    return [];
  }
}
