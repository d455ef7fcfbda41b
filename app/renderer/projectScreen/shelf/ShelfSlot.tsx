/*
 * Decides whether the media panel is shown, how wide it is, and whether it stands beside the stage
 * or lies over it. With room, the fold is kept in the layout store. In a crowded window the local
 * `over` decides instead, a rail is always drawn, and a press on the film or Escape closes the
 * panel. The rail counts files that come in while the panel is closed.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { placeNotices } from '@vantora/kit/panels/placeNotices.ts';
import { keyboardTaken } from '@vantora/kit/surfaces/openSurfaces.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { useEffect, useState } from 'react';
import { Edge } from '../Edge.tsx';
import { handOnFocus } from '../../studio/layout/handOnFocus.ts';
import { useColumns, useLayout } from '../../studio/layout/layout.ts';
import { useShelfSection } from '../../studio/layout/shelfSection.ts';
import { MediaShelf } from './MediaShelf.tsx';
import { useShelf } from './useShelf.ts';

/** The shelf beside the film. In a crowded window it is a rail, and opens over the stage: the film keeps its size. */
export function ShelfSlot({ project, filled }: { project: RecentProject; filled: boolean }) {
  const isFolded = useLayout(({ mediaFolded }) => mediaFolded);
  const { media, mediaCrowded } = useColumns();
  const isWide = useShelfSection(({ section }) => section === 'captions' || section === 'catalogue');
  // The two widths are taken out, and what remains is spread onto the resize edge as its limits.
  const { wide, width: usual, ...limits } = media;
  const width = isWide ? wide : usual;
  const [over, setOver] = useState(false);
  const asked = useShelfSection((state) => state.asked);
  const [followed, setFollowed] = useState(asked);
  // A new value of `asked` opens the panel in a crowded window. It is noted with room too, so that
  // an old request does not open the panel when the window gets crowded later. The first value
  // counts as followed, so mounting opens nothing.
  if (followed !== asked) {
    setFollowed(asked);
    if (mediaCrowded) setOver(true);
  }
  // The two states do not touch each other: closing the panel over the stage leaves the fold as it
  // was.
  const open = mediaCrowded ? over : !isFolded;
  // Listens only while the panel lies over the stage. The function it returns takes the listeners
  // away.
  useEffect(() => (mediaCrowded && over ? turnToFilm(() => setOver(false)) : undefined), [mediaCrowded, over]);
  function toggle() {
    // Called before the state changes, while the button that was pressed is still there.
    handOnFocus('media');
    // `open` is still the old state here: an open panel is stored as folded, a folded one as not
    // folded.
    if (mediaCrowded) setOver(!over);
    else useLayout.setState({ mediaFolded: open });
  }

  return (
    <>
      {open && !mediaCrowded && (
        <div className="-mx-0.5 flex">
          <Edge
            label="Resize media"
            panel="right"
            size={width}
            {...limits}
            onSize={(mediaWidth) => useLayout.setState({ mediaWidth })}
          />
        </div>
      )}
      {open && (
        <div
          // Notices lie over the side column, and never on the film or the timeline.
          ref={placeNotices}
          className="flex min-h-0 flex-none data-over:absolute data-over:inset-y-0 data-over:right-11 data-over:z-8 data-over:rounded-panel data-over:bg-ground data-over:shadow-pop"
          data-over={mediaCrowded ? '' : undefined}
          style={{ width }}
        >
          {filled && <MediaShelf project={project} onFold={toggle} />}
        </div>
      )}
      {(mediaCrowded || !open) && (
        <aside aria-label="Media" data-rail-tabs className="flex w-10 flex-none flex-col items-center gap-0.5 pt-[5px]">
          <IconButton
            size="row"
            side="left"
            data-rail-kind="media"
            data-folds="media"
            label={open ? 'Hide media' : 'Show media'}
            on={open}
            onClick={toggle}
          >
            <Icon name="image" size={17} />
          </IconButton>
          {filled && mediaCrowded && !open && <Tally project={project} />}
        </aside>
      )}
    </>
  );
}

/** Whoever presses on the film wants to see it, and Escape takes away what lies over it before it lets go of a clip. */
function turnToFilm(close: () => void) {
  const ended = new AbortController();
  const press = ({ target }: Event) => target instanceof Element && target.closest('[data-film-box]') && close();
  const key = (event: KeyboardEvent) => {
    // Left alone when another listener has handled the key, or when something open holds the
    // keyboard.
    if (event.key !== 'Escape' || event.defaultPrevented || keyboardTaken()) return;
    // Marks the key as handled for listeners after this one that look at `defaultPrevented`.
    event.preventDefault();
    close();
  };
  // In the capture phase, so the press is heard even if the film stops it from bubbling.
  document.addEventListener('pointerdown', press, { signal: ended.signal, capture: true });
  document.addEventListener('keydown', key, { signal: ended.signal });
  return () => ended.abort();
}

/** How many files have come in while the shelf could not be seen. */
function Tally({ project }: { project: RecentProject }) {
  // Undefined until the files are listed, which is not the same as 0.
  const count = useShelf(project).items?.length;
  const [first, setFirst] = useState(count);
  // The first known count is what later ones are measured against. The tally is mounted only while
  // the panel is closed, so each closing starts a new count. From 12 files to 15 shows +3, from 12
  // to 10 shows nothing.
  if (first === undefined && count !== undefined) setFirst(count);
  const added = (count ?? 0) - (first ?? 0);
  // The status element is there even when empty, because screen readers announce a change in an
  // element they already know.
  return (
    <span role="status" className="text-micro text-ink-2 tabular-nums">
      {added > 0 && (
        <>
          +{added}
          <span className="sr-only"> in Media</span>
        </>
      )}
    </span>
  );
}
