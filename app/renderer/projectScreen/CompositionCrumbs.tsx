/*
 * Shows where the person is inside nested scenes and leads back out, by an arrow to the scene
 * above and by a button for each level. Levels are places in the list of labels, with the film as
 * 0, and each click is tracked before `goTo` is called with its level.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { track } from '../frame/reports.ts';
import { useFilm, useFilmState } from '../studio/FilmContext.ts';

const crumb =
  'h-tool max-w-32 truncate rounded-control px-1.5 text-ink-3 transition-colors hover:bg-hover hover:text-ink';
/** Takes the room that the row has left, by which the way there is told at length or in short. */
const room = '@container grow-[99] basis-0 min-w-[min(10rem,22cqw)]';

/** The way back out of a scene. The tabs say where a scene of the film itself lies; one within a scene shows the way there. */
export function CompositionCrumbs() {
  const { goTo } = useFilm();
  const scenes = useFilmState((state) => state.scenes);
  // In the film itself there is nothing to go back to.
  if (scenes.length === 0) return null;
  const labels = ['Film', ...scenes.map(({ label }) => label)];
  // The last label is the present place, so the one before it is the parent. With scenes A and B
  // the labels are Film, A, B, and the parent is 1. With A alone it is 0, and only the arrow is
  // drawn.
  const parent = labels.length - 2;
  // Gives back a handler, so it can be called while rendering without going anywhere.
  const go = (action: 'back' | 'breadcrumb', level: number) => () => {
    track(`navigation:${action}:${level}`);
    goTo(level);
  };
  const separator = <Icon name="chevronRight" size={11} className="flex-none text-ink-3" />;
  // The wrapper is the container whose width the classes ask for. Up to 22.5rem the levels between
  // film and present scene fold into one "…" that leads to the parent; up to 12rem only the arrow
  // and the present name stay.
  return (
    <div className={parent > 0 ? room : 'flex-none'}>
      <nav aria-label="Composition navigation" className="ml-1 flex items-center border-l border-line pl-1">
        <IconButton
          size="tool"
          label={`Back to ${labels[parent]}`}
          shortcut="esc"
          aria-keyshortcuts="Escape"
          onClick={go('back', parent)}
        >
          <Icon name="arrowLeft" size={13} />
        </IconButton>
        {parent > 0 && (
          <>
            <span className="contents @max-[12rem]:hidden">
              {labels.slice(0, -1).map((label, level) => (
                <span key={level} className={level > 0 ? 'contents @max-[22.5rem]:hidden' : 'contents'}>
                  {level > 0 && separator}
                  <button type="button" title={label} onClick={go('breadcrumb', level)} className={crumb}>
                    {label}
                  </button>
                </span>
              ))}
              <span className="hidden @max-[22.5rem]:contents">
                {separator}
                <button
                  type="button"
                  aria-label={labels[parent]}
                  title={labels[parent]}
                  onClick={go('breadcrumb', parent)}
                  className={crumb}
                >
                  …
                </button>
              </span>
              {separator}
            </span>
            <b aria-current="location" title={labels.at(-1)} className="truncate px-1.5 font-strong">
              {labels.at(-1)}
            </b>
          </>
        )}
      </nav>
    </div>
  );
}
