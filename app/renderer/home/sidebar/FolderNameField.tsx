/*
 * Edits a folder's name in place: Enter and blur both commit, Escape gives up. Both ways lead
 * through end, which clears naming in the list's store so that the row comes back.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import type { ProjectGroup } from '@vantora/studio-contracts/projects/homeList.ts';
import { useRef, useState } from 'react';
import { changeFolder, deleteFolder, useListView } from '../projects/listView.ts';

/** Stands in the place of a folder's row. `isFresh`: Escape takes back the folder too, once its first name stands there. */
export function FolderNameField({ folder, isFresh }: { folder: ProjectGroup; isFresh: boolean }) {
  const { id, name } = folder;
  const [typed, setTyped] = useState(name);
  const field = useRef<HTMLInputElement>(null);
  // A field that is taken away can still blur, which calls commit. Without this mark, a name given
  // up with Escape could be saved after all.
  const hasEnded = useRef(false);

  function end(onRow: boolean) {
    hasEnded.current = true;
    useListView.setState({ naming: null });
    // Waits a frame, because the row stands there again only after the next render.
    if (onRow) requestAnimationFrame(() => document.querySelector<HTMLElement>(`[data-folder-row="${id}"]`)?.focus());
  }
  function commit(onRow: boolean) {
    if (hasEnded.current) return;
    // An empty or blank name is not saved; the folder keeps the one it had.
    if (typed.trim()) changeFolder(id, { name: typed.trim() });
    end(onRow);
  }
  function giveUp() {
    // A fresh folder takes two presses once something was typed: the first brings the given name
    // back, the second deletes the folder.
    if (isFresh && typed !== name) {
      setTyped(name);
      requestAnimationFrame(() => field.current?.select());
      return;
    }
    end(!isFresh);
    if (isFresh) deleteFolder(id);
  }

  return (
    <div className="flex min-h-row items-center gap-2.5 pr-1 pl-1.5">
      <span className="grid min-w-7 flex-none place-items-center text-ink-2">
        <Icon name="folder" />
      </span>
      <Field
        ref={field}
        autoFocus
        size="tool"
        aria-label="Folder name"
        spellCheck={false}
        value={typed}
        onFocus={({ currentTarget }) => currentTarget.select()}
        onChange={({ currentTarget }) => setTyped(currentTarget.value)}
        onBlur={() => commit(false)}
        onKeyDown={(event) => {
          // Enter and Escape during composition belong to the input method and must not end the
          // naming.
          if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
          event.preventDefault();
          event.stopPropagation();
          if (event.key === 'Enter') commit(true);
          else giveUp();
        }}
      />
    </div>
  );
}
