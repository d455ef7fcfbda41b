import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { useState } from 'react';
import { useIsNarrow } from '../windowSize.ts';
import { MediaShelf } from './MediaShelf.tsx';

const place = 'vantora.shelfFolded';

/** The shelf beside the film. In a narrow window it is a rail, and opens over the stage: the film keeps its size. */
export function ShelfSlot({ project }: { project: RecentProject }) {
  const narrow = useIsNarrow();
  const [over, setOver] = useState(false);
  const [folded, setFolded] = useState(() => localStorage.getItem(place) === 'true');
  const open = narrow ? over : !folded;

  function toggle() {
    if (narrow) return setOver(!over);
    localStorage.setItem(place, String(!folded));
    setFolded(!folded);
  }

  return (
    <>
      {open && (
        <div
          className="flex min-h-0 flex-none data-over:absolute data-over:inset-y-0 data-over:right-11 data-over:z-3 data-over:rounded-panel data-over:bg-ground data-over:shadow-pop"
          data-over={narrow ? '' : undefined}
        >
          <MediaShelf project={project} onFold={toggle} />
        </div>
      )}
      {(narrow || folded) && (
        <aside aria-label="Media" className="flex w-10 flex-none flex-col items-center gap-0.5 pt-[5px]">
          <IconButton size="row" side="left" label={open ? 'Hide media' : 'Show media'} on={open} onClick={toggle}>
            <Icon name="image" size={17} />
          </IconButton>
        </aside>
      )}
    </>
  );
}
