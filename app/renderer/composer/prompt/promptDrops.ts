import type { Extension } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import { PROJECT_DRAG } from '@vantora/studio-contracts/dragTypes.ts';
import { isMediaDrag, readMediaDragList } from '../../frame/mediaDrag.ts';
import { recentProjects } from '../../frame/project/recentProjects.ts';
import { writeToken } from '../references/promptReference.ts';
import { insertTokens } from './insertTokens.ts';

/** Files, media of the shelf and whole projects can be dropped or pasted among the words. */
export function promptDrops(onFiles: (files: File[]) => string[]): Extension {
  return EditorView.domEventHandlers({
    paste(event, view) {
      const files = [...(event.clipboardData?.files ?? [])];
      if (files.length === 0) return false;
      event.preventDefault();
      insertTokens(view, onFiles(files));
      return true;
    },
    dragover(event) {
      if (!event.dataTransfer || !carriesReference(event.dataTransfer)) return false;
      event.preventDefault();
      event.dataTransfer.dropEffect = 'copy';
      return true;
    },
    drop(event, view) {
      const tokens = event.dataTransfer && droppedTokens(event.dataTransfer, onFiles);
      if (!tokens?.length) return false;
      event.preventDefault();
      event.stopPropagation();
      const at = view.posAtCoords({ x: event.clientX, y: event.clientY });
      if (at !== null) view.dispatch({ selection: { anchor: at } });
      insertTokens(view, tokens);
      return true;
    },
  });
}

export function carriesReference(data: DataTransfer): boolean {
  return isMediaDrag(data) || data.types.includes(PROJECT_DRAG) || data.types.includes('Files');
}

/** What a drop brings into a prompt. The drag's data is another panel's, or another program's. */
export function droppedTokens(data: DataTransfer, onFiles: (files: File[]) => string[]): string[] {
  if (data.types.includes(PROJECT_DRAG)) {
    const project = recentProjects().find(({ path }) => path === data.getData(PROJECT_DRAG));
    return project ? [writeToken({ t: 'project', path: project.path, name: project.name })] : [];
  }
  if (isMediaDrag(data)) {
    return readMediaDragList(data).flatMap((medium) =>
      medium.source === 'project'
        ? [writeToken({ t: 'file', path: medium.path, name: medium.name, kind: medium.kind })]
        : [],
    );
  }
  return data.files.length > 0 ? onFiles([...data.files]) : [];
}
