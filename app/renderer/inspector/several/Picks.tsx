/*
 * Lists the chosen things as buttons, each looking up its timeline element by `vnaId` to borrow
 * that clip's colours. A press selects the one thing through the store, with the clip's key or
 * null where no clip was found.
 */
import { clipLook } from '@vantora/kit/pieces/clipLook.ts';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import { keyOf } from '../../studio/clipKey.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { kindOf } from '../../studio/tracks/clipKind.ts';

/** The things that are chosen together, in the colours that they have on the timeline. A press leaves one alone. */
export function Picks({ all }: { all: readonly DomEditSelection[] }) {
  const elements = useStudio((studio) => studio.elements);
  return (
    <ul aria-label="Chosen together" className="mb-2 flex max-h-[76px] flex-wrap gap-1 overflow-y-auto">
      {all.map((one) => {
        // Without the check for undefined, a thing that has no id would match the first element
        // without one and take its colours and key.
        const clip = elements.find(({ vnaId }) => vnaId !== undefined && vnaId === one.vnaId);
        // Undefined where no clip matches, which leads to the plain look below.
        const look = clip && clipLook[kindOf(clip)];
        return (
          <li key={one.handle} className="min-w-14 flex-1">
            <button
              type="button"
              title={`Only ${one.label}`}
              className={`h-tool w-full truncate rounded-clip px-[7px] text-left text-micro font-medium hover:inset-ring ${look ? `${look.body} ${look.ink} ${look.hover}` : 'bg-sunk hover:inset-ring-line-strong'}`}
              onClick={() => useStudio.getState().selectOnStage(one, clip ? keyOf(clip) : null)}
            >
              {one.label}
            </button>
          </li>
        );
      })}
    </ul>
  );
}
