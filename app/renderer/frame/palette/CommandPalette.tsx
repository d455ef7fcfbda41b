/*
 * Shows a dialog with a search field over a list, and runs or opens what is chosen there. The
 * store decides whether it is open and which element gets the focus back. Typing changes the
 * query, from which the sections are worked out again at each render; their items in one flat row
 * are what the arrow keys walk through. The pointer and the keys set the same remembered id, so
 * there is one marked item, and a click and Enter both end in the same function.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Dialog } from '@base-ui/react/dialog';
import { useFloatingLayer } from '@vantora/kit/popups/floatingLayer.ts';
import { useState, type KeyboardEvent } from 'react';
import { isBrowserBridge } from '../bridge/browserBridge.ts';
import { navigateTo } from '../navigation/navigateTo.ts';
import { useNotices } from '../notices/noticeStore.ts';
import { useProject } from '../project/projectSession.ts';
import { useRecentProjects } from '../project/recentProjects.ts';
import { failureSentence } from '../reports.ts';
import type { PaletteCommand } from '../screens/appParts.ts';
import { PaletteList } from './PaletteList.tsx';
import { paletteSections, type PaletteItem } from './paletteSections.ts';
import { usePalette } from './paletteStore.ts';

/** Recent projects, a search over all of them, and the app's commands. */
export function CommandPalette({ commands }: { commands: PaletteCommand[] }) {
  const { open, cameFrom } = usePalette();
  const layer = useFloatingLayer();
  return (
    <Dialog.Root open={open} onOpenChange={(next) => usePalette.setState({ open: next })}>
      <Dialog.Portal container={layer}>
        <Dialog.Backdrop className="fixed inset-0 z-(--layer-dialog) bg-scrim transition-opacity duration-(--time-quick) data-ending-style:opacity-0 data-starting-style:opacity-0" />
        <Dialog.Popup
          data-kit-popup
          finalFocus={() => (cameFrom?.isConnected ? cameFrom : false)}
          aria-label="Go to a project or command"
          className="fixed top-[14vh] left-1/2 z-(--layer-dialog) flex max-h-[62vh] w-[560px] max-w-[calc(100vw-32px)] -translate-x-1/2 flex-col overflow-hidden rounded-sheet bg-raised text-ink shadow-dialog outline-none transition-opacity duration-(--time-quick) data-ending-style:opacity-0 data-starting-style:opacity-0"
        >
          <Palette commands={commands} />
        </Dialog.Popup>
      </Dialog.Portal>
    </Dialog.Root>
  );
}

function Palette({ commands }: { commands: PaletteCommand[] }) {
  const [query, setQuery] = useState('');
  // An id and not an index, since typing changes which items there are and where they stand.
  const [hovered, setHovered] = useState('');
  const { projects } = useRecentProjects();
  const open = useProject();
  const { showNotice } = useNotices('palette');
  const sections = paletteSections({
    query,
    projects,
    commands,
    inProject: open !== null,
    inWindow: !isBrowserBridge(),
  });
  const items = sections.flatMap((section) => section.items);
  // With nothing hovered yet, or a hovered item that the query has filtered out, findIndex gives
  // -1 and the first item is marked.
  const at = Math.max(
    0,
    items.findIndex(({ id }) => id === hovered),
  );
  // Undefined only when nothing matches; Enter then does nothing.
  const current = items[at];

  // Closes the palette before the work begins, so a slow command doesn't hold it open. A command
  // can tell an error through the callback or by throwing; both end as an error notice.
  async function choose(item: PaletteItem) {
    const tellError = (sentence: string) => showNotice(sentence, 'error');
    usePalette.setState({ open: false });
    try {
      if (item.kind === 'command') await item.command.run(tellError);
      else await navigateTo({ kind: 'project', path: item.project.path }, tellError);
    } catch (failure) {
      tellError(failureSentence(failure));
    }
  }

  function press(event: KeyboardEvent) {
    // While an input method is composing, Enter and the arrows belong to its own list of
    // candidates.
    if (event.nativeEvent.isComposing) return;
    // False without Ctrl, so that a plain Tab gives no step and still moves the focus.
    const byTab = event.ctrlKey && (event.shiftKey ? -1 : 1);
    const step = { ArrowDown: 1, ArrowUp: -1, Tab: byTab }[event.key];
    // Adding the length wraps upwards too: with 5 items, up from 0 is (0 - 1 + 5) % 5 = 4. With no
    // items the index is NaN, and the id becomes empty.
    if (step) setHovered(items[(at + step + items.length) % items.length]?.id ?? '');
    else if (event.key === 'Enter' && current) void choose(current);
    else return;
    // Reached only by keys that were used here, so the caret stays put on an arrow while letters
    // still reach the field.
    event.preventDefault();
  }

  return (
    <>
      <label className="flex h-12 flex-none items-center gap-2.5 border-b border-line px-4 text-ink-3">
        <Icon name="search" />
        <input
          role="combobox"
          aria-expanded
          aria-controls="command-palette-list"
          aria-activedescendant={current?.id}
          aria-label="Go to a project or command"
          placeholder="Go to a project or command"
          autoFocus
          value={query}
          onChange={(event) => setQuery(event.target.value)}
          onKeyDown={press}
          className="h-full flex-1 bg-transparent text-body text-ink outline-none placeholder:text-ink-3"
        />
      </label>
      <PaletteList
        sections={sections}
        current={current}
        query={query}
        onHover={(item) => setHovered(item.id)}
        onChoose={(item) => void choose(item)}
      />
    </>
  );
}
