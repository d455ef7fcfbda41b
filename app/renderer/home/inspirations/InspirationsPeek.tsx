/*
 * Shows a small panel with the first few saves, shimmering places while they are being read, and a
 * sentence when there are none. Pressing one writes the wanted view into the useInspirationsView
 * store and then goes to the page, where SavedWall picks up the expanded id and opens that save
 * large.
 */
import { Count } from '@vantora/kit/marks/Count.tsx';
import { Shimmer } from '@vantora/kit/marks/Shimmer.tsx';
import { navigateTo } from '../../frame/navigation/navigateTo.ts';
import { pictureOf, useSaved } from '../../inspirations/savedStore.ts';
import { useInspirationsView } from './inspirationsView.ts';

/**
 * Limits the pictures, not the number in the heading: with 30 saves the heading says 30 and the
 * grid shows 8.
 */
const MOST = 8;

/** The latest of what the person has saved, beside its row. */
export function InspirationsPeek({ onChosen }: { onChosen: () => void }) {
  const { inspirations, state } = useSaved();
  // Folder, words and picks are reset because the wall can open large just what it shows, and a
  // leftover filter could hide this save. The view is set before navigating, so the page finds it
  // on its first render.
  function open(id: string) {
    onChosen();
    useInspirationsView.setState({ tab: 'saved', folder: null, expanded: id, query: '', picks: {} });
    void navigateTo({ kind: 'inspirations' });
  }
  return (
    <div data-peek-panel className="flex min-h-0 flex-col">
      <p className="flex items-baseline justify-between gap-2 px-2 pt-1 pb-1.5 text-tool">
        <b className="font-strong">Inspirations</b>
        {state.at === 'ready' && <Count>{inspirations.length}</Count>}
      </p>
      {state.at === 'ready' && inspirations.length === 0 && (
        <p className="px-2 pb-2 text-tool text-ink-3">Nothing saved yet.</p>
      )}
      <ul className="grid min-h-0 grid-cols-2 gap-1 overflow-y-auto">
        {state.at === 'reading' &&
          Array.from({ length: 4 }, (_, place) => (
            <li key={place} className="p-1">
              <Shimmer className="aspect-16/10 rounded-control" />
            </li>
          ))}
        {inspirations.slice(0, MOST).map((saved) => (
          <li key={saved.id} className="min-w-0">
            <button
              type="button"
              data-peek-item
              data-peek-save={saved.id}
              onClick={() => open(saved.id)}
              className="block w-full rounded-control p-1 text-left text-tool transition-colors hover:bg-hover active:bg-press"
            >
              <span className="block aspect-16/10 overflow-hidden rounded-clip bg-sunk">
                {pictureOf(saved) && (
                  <img alt="" src={pictureOf(saved)} draggable={false} className="size-full object-cover" />
                )}
              </span>
              <span className="line-clamp-2 pt-1">{saved.title || 'Untitled'}</span>
            </button>
          </li>
        ))}
      </ul>
    </div>
  );
}
